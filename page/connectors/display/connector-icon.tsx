/*
 * Draws the picture that stands for a connector, either bare or inside a bordered tile. A picture
 * is chosen first and a glyph is prepared as its fallback, so a connector without a picture still
 * shows something. The tile only adds a frame and picks the matching picture size.
 */
import { Laptop, Plug, Server } from 'lucide-react';
import { brandIconFor } from '#page/kit/brand-icons/index.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { FallbackPicture } from '#page/kit/components/fallback-picture.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { ConnectorNavItem } from '../navigation/connectors-navigation.tsx';

type ConnectorIconProps = Pick<
  ConnectorNavItem,
  'source' | 'subtype' | 'iconUrl' | 'builtInKey'
> & {
  className?: string;
};

/** The picture of a connector's service, or a glyph for its kind. */
export function ConnectorIcon({
  source,
  subtype,
  iconUrl,
  builtInKey,
  className = 'size-5',
}: ConnectorIconProps) {
  // A built-in key takes precedence: `iconUrl` isn't tried, even if there is no brand icon for the
  // key.
  const picture = builtInKey ? brandIconFor(builtInKey) : iconUrl;
  const ownGlyph = subtype === 'local' ? Laptop : Server;
  // The source outranks the subtype, so an 'open' connector gets the plug even if its subtype is
  // 'local'. Anything else that isn't local gets the server glyph.
  const glyph = source === 'open' ? Plug : ownGlyph;
  // The class name goes to both the picture and the glyph's wrapper, so the layout is the same
  // whichever is shown.
  return (
    <FallbackPicture src={picture} className={joinClassNames('shrink-0 object-contain', className)}>
      <span className={joinClassNames('flex shrink-0 items-center justify-center', className)}>
        <IconGlyph icon={glyph} />
      </span>
    </FallbackPicture>
  );
}

/**
 * Frame and picture sizes belong together: `sm` puts a size-6 picture into a size-10 frame, which
 * leaves a margin around it.
 */
const TILES = {
  sm: { frame: 'size-10 rounded-menu-row', picture: 'size-6' },
  lg: { frame: 'size-12 rounded-menu-row', picture: 'size-7' },
  profile: { frame: 'size-16 rounded-card', picture: 'size-8' },
};

/**
 * `className` is left out because the tile sets it from `size`.
 */
interface ConnectorTileProps extends Omit<ConnectorIconProps, 'className'> {
  size: keyof typeof TILES;
}

export function ConnectorTile({ size, ...icon }: ConnectorTileProps) {
  const { frame, picture } = TILES[size];
  return (
    <span
      className={joinClassNames(
        'flex shrink-0 items-center justify-center border border-ds-hairline-subtle-default border-solid bg-ds-neutral-subtle-default text-ds-ink-muted-default',
        frame,
      )}
    >
      <ConnectorIcon {...icon} className={picture} />
    </span>
  );
}
