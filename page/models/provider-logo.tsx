/*
 * Shows the picture of a catalogue entry, or a category icon if it has none, and inverts black
 * pictures in the dark theme.
 */
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { LOCAL_MODEL_PLATFORMS } from './catalogue/local-platforms.ts';
import { CategoryIcon } from './category-icon.tsx';
import { MONOCHROME_LOGOS, PROVIDER_ICONS } from './logos/index.ts';

export function ProviderLogo({ entryId }: { entryId: string }) {
  const picture = PROVIDER_ICONS[entryId];
  if (!picture) {
    // An id that is neither pictured nor a local platform counts as custom, so unknown ids get an
    // icon too.
    const isLocal = LOCAL_MODEL_PLATFORMS.some(({ id }) => id === entryId);
    return <CategoryIcon category={isLocal ? 'local' : 'custom'} />;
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
