/*
 * The privacy part of the general settings: a row that unfolds an explanation of how data is
 * handled, and a switch for helping to improve the application. The first keeps only its open
 * state. The switch takes its value from the query cache, which a change updates at once and
 * corrects if saving fails. Requests and the bookkeeping of choices are left to help-improve.ts.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { Trans, useTranslation } from 'react-i18next';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { websitePage } from '#page/foundation/build-settings.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import {
  SettingsRow,
  SettingsRowGroup,
  SettingsSectionPage,
} from '#page/kit/components/settings-layout.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { chooseHelpImprove, findSavedHelpImprove, readHelpImprove } from './help-improve.ts';

export function PrivacySettingsSection() {
  return (
    <SettingsSectionPage>
      <SettingsRowGroup>
        <DataHandlingRow />
        <HelpImproveRow />
      </SettingsRowGroup>
    </SettingsSectionPage>
  );
}

/**
 * Links the button's aria-controls to the list. It is a fixed id, so the row may appear only once
 * in a page.
 */
const LIST_ID = 'how-we-handle-your-data';

function DataHandlingRow() {
  const { t } = useTranslation();
  // The list is rendered only while this is true, so when folded it is absent from the page, not
  // just hidden.
  const [isExpanded, setIsExpanded] = useState(false);
  // Without such a page the translated sentence still needs its policy element, so the same words
  // then appear as plain text instead of a link.
  const policy = websitePage('/privacy-policy');
  return (
    <SettingsRow
      title={t('setting.how-we-handle-your-data')}
      description={
        <Trans
          i18nKey="setting.data-privacy-details"
          values={{ description: t('setting.data-privacy-description') }}
          components={{
            policy: policy ? (
              <a
                href={policy}
                target="_blank"
                rel="noopener noreferrer"
                className="text-ds-information-text underline"
              >
                {t('setting.privacy-policy')}
              </a>
            ) : (
              <span>{t('setting.privacy-policy')}</span>
            ),
          }}
        />
      }
      action={
        <IconButton
          size="sm"
          label={t('setting.how-we-handle-your-data')}
          aria-expanded={isExpanded}
          aria-controls={LIST_ID}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          <ChevronDown
            aria-hidden
            className={`transition-transform motion-reduce:transition-none ${isExpanded ? '' : '-rotate-90 rtl:rotate-90'}`}
          />
        </IconButton>
      }
    >
      {isExpanded && (
        <ol
          id={LIST_ID}
          className="list-decimal space-y-1 ps-5 text-ds-ink-muted-default text-ds-text-base"
        >
          <li>
            {t('common.label-value', {
              label: t('setting.we-only-use-the-essential-data-needed-to-run-your-tasks'),
              value: '',
            })}
            <ul className="mt-1 list-disc space-y-1 ps-5">
              <li>{t('setting.how-we-handle-your-data-line-1-line-1')}</li>
              <li>{t('setting.how-we-handle-your-data-line-1-line-2')}</li>
              <li>{t('setting.how-we-handle-your-data-line-1-line-3')}</li>
            </ul>
          </li>
          <li>{t('setting.how-we-handle-your-data-line-2')}</li>
          <li>{t('setting.how-we-handle-your-data-line-3')}</li>
          <li>{t('setting.how-we-handle-your-data-line-4')}</li>
          <li>{t('setting.how-we-handle-your-data-line-5')}</li>
        </ol>
      )}
    </SettingsRow>
  );
}

function HelpImproveRow() {
  const { t } = useTranslation();
  // The setter returns nothing to wait for. Failures are handled inside the hook, so the switch
  // needs no error handling.
  const [isOn, setIsOn] = useHelpImprove();
  return (
    <SettingsRow
      title={t('setting.help-improve-quelix')}
      description={t('setting.help-improve-quelix-description')}
      action={
        <Switch
          aria-label={t('setting.help-improve-quelix')}
          checked={isOn}
          onCheckedChange={setIsOn}
        />
      }
    />
  );
}

/**
 * Returns the same kind of pair as useState, but the state lives in the query cache, so it
 * outlasts this component and is shared by all users of the key.
 */
function useHelpImprove(): [boolean, (isOn: boolean) => void] {
  const { t } = useTranslation();
  const cache = useQueryClient();
  const email = useAuthStore((session) => session.email);
  // The address keeps the answers of different accounts apart. The first part must stay the same
  // as the key that help-improve.ts invalidates.
  const queryKey = ['privacy', email];
  // The switch is off while the answer is loading and also if it can't be had, as a failed read
  // isn't tried again.
  const { data: isOn = false } = useQuery({ queryKey, queryFn: readHelpImprove, retry: false });

  // The order matters: stop a running read, show the choice, then save it. The switch therefore
  // moves without waiting for the service.
  async function change(chosen: boolean): Promise<void> {
    // An outdated answer would flip the switch back.
    await cache.cancelQueries({ queryKey });
    // Writing to the cache renders the switch again with the new value, as it has no state of its
    // own.
    cache.setQueryData(queryKey, chosen);
    await chooseHelpImprove(chosen).catch((error) => {
      console.error('Failed to update settings:', error);
      toast.error(t('setting.save-failed'));
      // After a failure the switch shows the last saved choice, not simply the opposite of this
      // one, since several quick changes may have come before it.
      cache.setQueryData(queryKey, findSavedHelpImprove());
    });
  }
  // A switch ignores promises, so the result is dropped on purpose. The errors of saving are
  // already caught above.
  return [isOn, (chosen) => void change(chosen)];
}
