import { KeyRound, Server } from 'lucide-react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { LOCAL_MODEL_PLATFORMS } from './catalogue/local-platforms.ts';
import { MONOCHROME_LOGOS, PROVIDER_ICONS } from './logos/index.ts';

export function ProviderLogo({ entryId }: { entryId: string }) {
  const picture = PROVIDER_ICONS[entryId];
  if (!picture) {
    const isLocal = LOCAL_MODEL_PLATFORMS.some(({ id }) => id === entryId);
    const Glyph = isLocal ? Server : KeyRound;
    return <Glyph aria-hidden className="size-icon-md shrink-0" />;
  }
  return (
    <img
      src={picture}
      alt=""
      className={joinClassNames(
        'size-icon-md shrink-0',
        MONOCHROME_LOGOS.has(picture) && 'dark:invert',
      )}
    />
  );
}
