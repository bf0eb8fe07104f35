/*
 * The account part of the general settings: who is signed in, the language and, in the desktop
 * application, the proxy. The profile and language rows read the session from the auth store, so
 * they render again when it changes. Actions go through shared helpers for logging out and
 * choosing a language, and ProxyRow gets the desktop interface as a prop.
 */
import { Trans, useTranslation } from 'react-i18next';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { websitePage } from '#page/foundation/build-settings.ts';
import { useHost } from '#page/foundation/host.tsx';
import { chooseLanguage } from '#page/kit/choose-language.ts';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import {
  SettingsRow,
  SettingsRowGroup,
  SettingsSectionPage,
} from '#page/kit/components/settings-layout.tsx';
import { LANGUAGE_MENU_OPTIONS } from '#page/locales/languages.ts';
import { useLogOut } from '#page/sign-in/index.ts';
import { ProxyRow } from './proxy-row.tsx';

export function AccountSettingsSection() {
  // Passed down as a prop once it is known to exist, so ProxyRow needn't handle its absence.
  const { desktopApi } = useHost();
  return (
    <SettingsSectionPage>
      <SettingsRowGroup>
        <ProfileRow />
        <LanguageRow />
        {/* An ordinary browser has a proxy setting of its own. */}
        {desktopApi && <ProxyRow host={desktopApi} />}
      </SettingsRowGroup>
    </SettingsSectionPage>
  );
}

function ProfileRow() {
  const { t } = useTranslation();
  // The question is rendered beside the buttons. Leave it in the tree, or whatever the hook wants
  // to ask the user would not show up.
  const { leave, question } = useLogOut();
  // The text and the link below both need a string, so a session without an address gives an empty
  // one.
  const email = useAuthStore((session) => session.email) ?? '';
  // Encoding matters for characters with a meaning in a query: a bare plus sign would be read as a
  // space, while encoded it is %2B. If there is no such page, the button is left out.
  const dashboard = websitePage(`/dashboard?email=${encodeURIComponent(email)}`);
  return (
    <SettingsRow
      title={t('setting.profile')}
      description={
        <Trans
          i18nKey="setting.you-are-currently-signed-in-with"
          values={{ email }}
          components={{
            email: <span dir="auto" className="text-ds-information-text underline" />,
          }}
        />
      }
      action={
        <div className="flex gap-ds-8">
          {dashboard && (
            <Button asChild>
              <a href={dashboard} target="_blank" rel="noopener noreferrer">
                {t('setting.manage')}
              </a>
            </Button>
          )}
          <Button variant="outline" onClick={() => void leave()}>
            {t('setting.log-out')}
          </Button>
          {question}
        </div>
      }
    />
  );
}

function LanguageRow() {
  const { t } = useTranslation();
  // The menu entry with an empty label stands for the system's language. It shows a translated
  // text instead, and so gets no lang: its key doesn't name the language of that text.
  const language = useAuthStore((session) => session.language);
  return (
    <SettingsRow
      title={t('setting.language')}
      description={t('setting.language-description')}
      actionClassName="w-[280px]"
      action={
        <ChoiceField
          variant="secondary"
          wrapperClassName="w-full"
          aria-label={t('setting.language')}
          placeholder={t('setting.select-language')}
          value={language}
          onChange={chooseLanguage}
          options={LANGUAGE_MENU_OPTIONS.map(({ key, label }) => ({
            id: key,
            label: label || t('setting.system-default'),
            lang: label ? key : undefined,
          }))}
        />
      }
    />
  );
}
