import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import type { AppearanceMode } from '#page/foundation/appearance/theme-choice.ts';
import { Button } from '#page/kit/components/button.tsx';
import { PRESSED_CLASS } from '#page/kit/components/class-names.ts';
import { THEME_CATALOG } from '#page/kit/theme/contract.ts';

const MODES: AppearanceMode[] = ['light', 'dark', 'system'];

export function Controls() {
  const appearance = useAuthStore((state) => state.appearance);
  const appearanceMode = useAuthStore((state) => state.appearanceMode);
  const themeId = useAuthStore((state) =>
    appearance === 'dark' ? state.darkColorThemeId : state.lightColorThemeId,
  );
  const contrast = useAuthStore((state) => state.themeContrast);
  const setAppearanceMode = useAuthStore((state) => state.setAppearanceMode);
  const setColorThemeForMode = useAuthStore((state) => state.setColorThemeForMode);
  const setThemeContrast = useAuthStore((state) => state.setThemeContrast);

  return (
    <header className="sticky top-0 z-10 flex flex-wrap items-center gap-x-6 gap-y-2 border-ds-hairline-default-default border-b bg-ds-neutral-subtle-default px-8 py-2">
      <div className="flex gap-1">
        {MODES.map((mode) => (
          <Button
            key={mode}
            size="xs"
            variant="ghost"
            aria-pressed={mode === appearanceMode}
            className={PRESSED_CLASS}
            onClick={() => setAppearanceMode(mode)}
          >
            {mode}
          </Button>
        ))}
      </div>
      <div className="flex gap-1">
        {Object.keys(THEME_CATALOG[appearance]).map((id) => (
          <Button
            key={id}
            size="xs"
            variant="ghost"
            aria-pressed={id === themeId}
            className={PRESSED_CLASS}
            onClick={() => setColorThemeForMode(appearance, id)}
          >
            {id}
          </Button>
        ))}
      </div>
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
