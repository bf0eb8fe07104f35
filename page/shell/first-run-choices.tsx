/*
 * Supplies the steps in which a new user picks a language, an appearance with a colour theme, and
 * a background. Each step reads its current value from the auth store, turns the available values
 * into options and hands both to one shared radio group. A choice is passed on as soon as the
 * radio changes, and the store's new value then moves the check mark. No step keeps a draft of its
 * own.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import type { AppearanceMode, ThemeMode } from '#page/foundation/appearance/theme-choice.ts';
import { chooseLanguage } from '#page/kit/choose-language.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { WORKSPACE_BACKGROUNDS } from '#page/kit/components/workspace-background.tsx';
import { listThemePickerOptions, resolveThemeSeed } from '#page/kit/theme/contract.ts';
import { ONBOARDING_LANGUAGE_OPTIONS } from '#page/locales/languages.ts';

/**
 * An option without a label of its own is shown with the translated text for the system default.
 */
export function LanguageStep() {
  const { t } = useTranslation();
  const language = useAuthStore((state) => state.language);
  return (
    <Choices
      title={t('layout.onboarding-setup-language-title')}
      subtitle={t('layout.onboarding-setup-language-subtitle')}
      options={ONBOARDING_LANGUAGE_OPTIONS.map(({ key, label }) => ({
        id: key,
        label: label || t('layout.onboarding-setup-language-system-default'),
      }))}
      chosen={language}
      onChoose={chooseLanguage}
    />
  );
}

/**
 * Pairs each mode with the windows drawn for it: `system` shows a light and a dark one side by
 * side, as it can lead to either.
 */
const MODES: [AppearanceMode, drawn: ThemeMode[]][] = [
  ['light', ['light']],
  ['dark', ['dark']],
  ['system', ['light', 'dark']],
];
/**
 * Listed once, when the module loads.
 */
const THEMES = listThemePickerOptions();

export function ThemeStep() {
  const { t } = useTranslation();
  const mode = useAuthStore((state) => state.appearanceMode);
  // Unlike the mode, which may be `system`, this is used to index `themeIds` and so has to be
  // `light` or `dark`.
  const appearance = useAuthStore((state) => state.appearance);
  const lightThemeId = useAuthStore((state) => state.lightColorThemeId);
  const darkThemeId = useAuthStore((state) => state.darkColorThemeId);
  const setAppearanceMode = useAuthStore((state) => state.setAppearanceMode);
  const setColorTheme = useAuthStore((state) => state.setColorThemeForMode);
  // The pictures use both ids, so each mode is previewed in its own theme, whatever appearance is
  // showing now.
  const themeIds = { light: lightThemeId, dark: darkThemeId };
  return (
    <div className="flex flex-col gap-6">
      <Choices
        title={t('layout.onboarding-setup-appearance-title')}
        options={MODES.map(([id, drawn]) => ({
          id,
          label: t(`layout.onboarding-setup-appearance-${id}`),
          picture: drawn.map((one) => (
            <WindowPicture key={one} mode={one} themeId={themeIds[one]} />
          )),
        }))}
        chosen={mode}
        onChoose={setAppearanceMode}
      />
      <Choices
        title={t('layout.onboarding-setup-color-theme')}
        isSecondary
        options={THEMES.map(({ id, label, lightAccent, darkAccent }) => ({
          id,
          label,
          dot: appearance === 'dark' ? darkAccent : lightAccent,
        }))}
        chosen={themeIds[appearance]}
        onChoose={(id) => {
          // One pick sets both modes, so the theme stays the same when the appearance changes. If
          // light and dark had different themes before, both are replaced, although the check mark
          // showed only the one for the current appearance.
          setColorTheme('light', id);
          setColorTheme('dark', id);
        }}
      />
    </div>
  );
}

/**
 * A background without a pattern passes null as its picture, not undefined, so its card keeps the
 * empty picture area and lines up with the others.
 */
export function BackgroundStep() {
  const { t } = useTranslation();
  const background = useAuthStore((state) => state.workspaceMainBackground);
  const setBackground = useAuthStore((state) => state.setWorkspaceMainBackground);
  return (
    <Choices
      title={t('layout.onboarding-setup-workspace-title')}
      subtitle={t('layout.onboarding-setup-workspace-subtitle')}
      options={WORKSPACE_BACKGROUNDS.map(({ id, labelKey, Pattern }) => ({
        id,
        label: t(labelKey),
        picture: Pattern ? <Pattern /> : null,
      }))}
      chosen={background}
      onChoose={setBackground}
    />
  );
}

interface ChoicesProps<Id extends string> {
  title: string;
  subtitle?: string;
  /** Follows another choice of the same step. */
  isSecondary?: boolean;
  /**
   * Leaving out `picture` drops the picture area altogether, while null keeps it empty. `dot` is a
   * CSS colour shown before the label.
   */
  options: { id: Id; label: string; picture?: ReactNode; dot?: string }[];
  /**
   * If no option has this id, no radio is checked and none takes the focus.
   */
  chosen: Id;
  onChoose: (id: Id) => void;
}

/**
 * Draws the options as cards around visually hidden radio inputs, so the browser provides arrow
 * keys and single choice, and the card's border and check mark follow the input's state through
 * CSS. The title doubles as the radio group's name: two groups in one form need different titles,
 * or the browser would treat them as one. Only a primary group focuses its chosen option, so the
 * second group of a step doesn't compete for the focus.
 */
function Choices<Id extends string>({
  title,
  subtitle,
  isSecondary = false,
  options,
  chosen,
  onChoose,
}: ChoicesProps<Id>) {
  return (
    <fieldset className="min-w-0">
      <legend className={joinClassNames('font-semibold', !isSecondary && 'text-ds-text-section')}>
        {title}
      </legend>
      {subtitle && <p className="mt-0.5 text-ds-ink-muted-default">{subtitle}</p>}
      <div
        className={joinClassNames(
          'mt-4 grid gap-2',
          isSecondary ? 'grid-cols-2 min-[900px]:grid-cols-4' : 'grid-cols-3',
        )}
      >
        {options.map(({ id, label, picture, dot }) => (
          <label
            key={id}
            className="group flex min-w-0 cursor-pointer flex-col overflow-hidden rounded-field border border-ds-hairline-default-default transition-colors hover:border-ds-hairline-strong-default has-checked:border-ds-ink-default-default has-focus-visible:outline-2 has-focus-visible:outline-offset-1 has-focus-visible:outline-ds-ring-focus"
          >
            <input
              type="radio"
              name={title}
              checked={id === chosen}
              onChange={() => onChoose(id)}
              // biome-ignore lint/a11y/noAutofocus: the step came because the user went on to it.
              autoFocus={!isSecondary && id === chosen}
              className="sr-only"
            />
            {picture !== undefined && (
              <span className="relative flex h-20 overflow-hidden border-ds-hairline-subtle-default border-b">
                {picture}
              </span>
            )}
            <span className="flex h-9 items-center gap-2 px-3">
              {dot && <span className="size-3 rounded-full" style={{ background: dot }} />}
              <span className="wrap-anywhere min-w-0 flex-1 leading-tight">{label}</span>
              <Check aria-hidden className="size-icon-sm opacity-0 group-has-checked:opacity-100" />
            </span>
          </label>
        ))}
      </div>
    </fieldset>
  );
}

/** A small picture of a window in the theme's colours. */
function WindowPicture({ mode, themeId }: { mode: ThemeMode; themeId: string }) {
  // Resolved for the mode passed in, not the current appearance, so a dark window can be drawn on
  // a light page.
  const { accent, background, ink } = resolveThemeSeed(mode, themeId).seed;
  return (
    <span className="flex flex-1 flex-col gap-1.5 p-3" style={{ background }}>
      <span className="h-1.5 w-2/3 rounded-full opacity-80" style={{ background: ink }} />
      <span className="h-1.5 w-full rounded-full opacity-20" style={{ background: ink }} />
      <span className="h-1.5 w-4/5 rounded-full opacity-20" style={{ background: ink }} />
      <span className="mt-auto h-2.5 w-8 rounded-full" style={{ background: accent }} />
    </span>
  );
}
