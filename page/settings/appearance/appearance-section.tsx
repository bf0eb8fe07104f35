/*
 * Lays out the appearance settings as three rows: colour mode, theme and workspace background. The
 * mode, the contrast and the background are read from the auth store and written straight back
 * through its setters, so a row shows a new choice when the store's change renders it again. Theme
 * choice, colour texts and reset go through the theme editor hook instead. There is no draft and
 * no save button.
 */
import { Monitor, Moon, RotateCcw, Sun } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import type { AppearanceMode } from '#page/foundation/appearance/theme-choice.ts';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import {
  SettingsRow,
  SettingsRowGroup,
  SettingsSectionPage,
} from '#page/kit/components/settings-layout.tsx';
import { Tabs, TabsList, TabsTrigger } from '#page/kit/components/tabs.tsx';
import { ThemeColorRow, ThemeContrastRow } from './theme-rows.tsx';
import { THEME_OPTION_IDS, useThemeEditor } from './use-theme-editor.ts';

/** Every choice applies at once. */
export function AppearanceSettingsSection() {
  return (
    <SettingsSectionPage>
      <SettingsRowGroup>
        <ColorModeRow />
        <ThemeRow />
        <BackgroundRow />
      </SettingsRowGroup>
    </SettingsSectionPage>
  );
}

/**
 * The order here is the order of the tabs. Each mode is both the tab's value and what the store
 * receives, so it has to be a valid AppearanceMode.
 */
const MODES = [
  { mode: 'light', labelKey: 'setting.light', Icon: Sun },
  { mode: 'dark', labelKey: 'setting.dark', Icon: Moon },
  { mode: 'system', labelKey: 'setting.system-default', Icon: Monitor },
] as const;

/**
 * The tabs report their choice as a plain string. The cast to AppearanceMode holds because the
 * triggers take their values from MODES alone; a tab added by hand would get round that check.
 */
function ColorModeRow() {
  const { t } = useTranslation();
  const mode = useAuthStore((state) => state.appearanceMode);
  return (
    <SettingsRow
      title={t('setting.color-mode')}
      description={t('setting.color-mode-description')}
      actionClassName="min-w-[280px]"
      action={
        <Tabs
          value={mode}
          onValueChange={(chosen) => getAuthStore().setAppearanceMode(chosen as AppearanceMode)}
          className="w-full"
        >
          <TabsList aria-label={t('setting.color-mode')} className="w-full flex-wrap">
            {MODES.map(({ mode: value, labelKey, Icon }) => (
              <TabsTrigger key={value} value={value} className="flex-auto">
                <Icon aria-hidden className="size-icon-sm" />
                {t(labelKey)}
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
      }
    />
  );
}

/**
 * Two sources meet in this row: the hook supplies the texts of the three colour fields, while
 * contrast comes directly from the store. A colour field passes on its raw text together with its
 * part, so typing in the accent field calls setText('accent', text). The contrast setter is handed
 * over detached from the store object, so it must work without its "this".
 */
function ThemeRow() {
  const { t } = useTranslation();
  const { themeId, chooseTheme, texts, setText, reset } = useThemeEditor();
  const contrast = useAuthStore((state) => state.themeContrast);
  return (
    <SettingsRow
      title={t('setting.theme')}
      description={t('setting.theme-description')}
      action={
        <Tabs data-theme-select="" value={themeId} onValueChange={chooseTheme}>
          <TabsList aria-label={t('setting.theme')} className="flex-wrap">
            {THEME_OPTION_IDS.map((id) => (
              <TabsTrigger key={id} value={id}>
                {t(`setting.theme-${id}`)}
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
      }
    >
      <div className="flex flex-col gap-ds-12 rounded-field bg-ds-neutral-subtle-default p-ds-16">
        {(['accent', 'background', 'ink'] as const).map((part) => (
          <ThemeColorRow
            key={part}
            label={t(`setting.theme-${part}`)}
            value={texts[part]}
            onChange={(text) => setText(part, text)}
          />
        ))}
        <ThemeContrastRow value={contrast} onChange={getAuthStore().setThemeContrast} />
      </div>
      <div data-theme-reset-row="" className="mt-ds-12 flex justify-end">
        <Button variant="outline" size="sm" onClick={reset}>
          <RotateCcw aria-hidden />
          {t('setting.reset')}
        </Button>
      </div>
    </SettingsRow>
  );
}

/**
 * Each id also ends a translation key: 'dots' is labelled by
 * setting.workspace-main-background-dots. A new id needs such a text as well as a place in the
 * store's type.
 */
const BACKGROUNDS = ['empty', 'dots', 'ruled', 'dotted', 'dashed', 'blocks'] as const;

/**
 * The stored id is the selected value, and the options are built anew on each render, so their
 * labels follow the current language.
 */
function BackgroundRow() {
  const { t } = useTranslation();
  const background = useAuthStore((state) => state.workspaceMainBackground);
  return (
    <SettingsRow
      title={t('setting.workspace-main-background')}
      description={t('setting.workspace-main-background-description')}
      actionClassName="w-[280px]"
      action={
        <ChoiceField
          variant="secondary"
          wrapperClassName="w-full"
          aria-label={t('setting.workspace-main-background')}
          value={background}
          onChange={getAuthStore().setWorkspaceMainBackground}
          options={BACKGROUNDS.map((id) => ({
            id,
            label: t(`setting.workspace-main-background-${id}`),
          }))}
        />
      }
    />
  );
}
