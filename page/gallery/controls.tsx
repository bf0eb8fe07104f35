/*
 * Draws the bar at the top of the gallery where the colour mode, the theme and the contrast are
 * chosen. It holds no state: each value is read from the auth store and each change goes straight
 * back through a setter of that store, which renders the bar again with the new value.
 */
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import type { AppearanceMode } from '#page/foundation/appearance/theme-choice.ts';
import { Button } from '#page/kit/components/button.tsx';
import { PRESSED_CLASS } from '#page/kit/components/class-names.ts';
import { THEME_CATALOG } from '#page/kit/theme/contract.ts';

const MODES: AppearanceMode[] = ['light', 'dark', 'system'];

export function Controls() {
  // `appearance` picks the list in THEME_CATALOG, while `appearanceMode` is the user's choice and
  // may also be 'system'.
  const appearance = useAuthStore((state) => state.appearance);
  const appearanceMode = useAuthStore((state) => state.appearanceMode);
  // The store keeps one theme id for light and one for dark. The selector uses `appearance`, which
  // must therefore be read first.
  const themeId = useAuthStore((state) =>
    appearance === 'dark' ? state.darkColorThemeId : state.lightColorThemeId,
  );
  // The slider for it sets no min or max, so HTML limits it to 0 to 100 in steps of 1.
  const contrast = useAuthStore((state) => state.themeContrast);
  const setAppearanceMode = useAuthStore((state) => state.setAppearanceMode);
  const setColorThemeForMode = useAuthStore((state) => state.setColorThemeForMode);
  const setThemeContrast = useAuthStore((state) => state.setThemeContrast);

  return (
    <header className="sticky top-0 z-10 flex flex-wrap items-center gap-x-6 gap-y-2 border-ds-hairline-default-default border-b bg-ds-neutral-subtle-default px-8 py-2">
      <Choices options={MODES} chosen={appearanceMode} onChoose={setAppearanceMode} />
      <Choices
        options={Object.keys(THEME_CATALOG[appearance])}
        chosen={themeId}
        onChoose={(id) => setColorThemeForMode(appearance, id)}
      />
      <label className="flex items-center gap-2 text-ds-ink-muted-default text-ds-text-meta">
        Contrast
        <input
          type="range"
          value={contrast}
          className="accent-ds-accent-default-default"
          onChange={(event) => setThemeContrast(event.target.valueAsNumber)}
        />
        <output className="w-6 tabular-nums">{contrast}</output>
      </label>
    </header>
  );
}

interface ChoicesProps<Option extends string> {
  options: Option[];
  chosen: Option;
  onChoose: (option: Option) => void;
}

/**
 * The option is key and label at once, so the options must differ from each other. If `chosen` is
 * not among them, no button is pressed.
 */
function Choices<Option extends string>({ options, chosen, onChoose }: ChoicesProps<Option>) {
  return (
    <div className="flex gap-1">
      {options.map((option) => (
        <Button
          key={option}
          size="xs"
          variant="ghost"
          aria-pressed={option === chosen}
          className={PRESSED_CLASS}
          onClick={() => onChoose(option)}
        >
          {option}
        </Button>
      ))}
    </div>
  );
}
