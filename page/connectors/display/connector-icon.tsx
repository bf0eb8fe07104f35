import { Laptop, Plug, Server } from 'lucide-react';
import { brandIconFor } from '#page/kit/brand-icons/index.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { ConnectorNavItem } from '../navigation/connectors-navigation.tsx';
import { FallbackPicture } from './fallback-picture.tsx';

type ConnectorIconProps = Pick<ConnectorNavItem, 'source' | 'subtype' | 'iconUrl' | 'builtInKey'>;

/** The picture of a connector's service, or a glyph for its kind. */
export function ConnectorIcon({ source, subtype, iconUrl, builtInKey }: ConnectorIconProps) {
  const picture = builtInKey ? brandIconFor(builtInKey) : iconUrl;
  const glyph = source === 'open' ? Plug : subtype === 'local' ? Laptop : Server;
  return (
    <FallbackPicture src={picture} className="size-5 shrink-0 object-contain">
      <span className="flex size-5 shrink-0 items-center justify-center">
        <IconGlyph icon={glyph} />
      </span>
    </FallbackPicture>
  );
}
