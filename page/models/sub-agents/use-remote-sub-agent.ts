/*
 * Keeps the remote agent's form in React state, so it lives only as long as the component that
 * uses the hook. Mounting loads the stored settings, and afterwards `change`, `save`, `toggle` and
 * `reset` work on the copy in state. Both `save` and `toggle` go through one inner function, which
 * takes the form to send as an argument, since the state may lag behind. Errors are kept as text
 * keys where possible and turned into text for the caller on each render.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  defaultRemoteSubAgentSettings,
  type RemoteSubAgentForm,
} from '#page/run-engine/models/index.ts';
import {
  findFault,
  loadRemoteSubAgent,
  removeRemoteSubAgent,
  storeRemoteSubAgent,
  validateRemoteSubAgent,
} from './remote-sub-agent.ts';

type Fault = NonNullable<ReturnType<typeof findFault>>;

/** The form of the remote agent, and what can be done with it. */
export function useRemoteSubAgent() {
  const { t } = useTranslation();
  const [form, setForm] = useState(defaultRemoteSubAgentSettings);
  const [loading, setLoading] = useState<'busy' | 'done' | 'failed'>('busy');
  const [isSaving, setIsSaving] = useState(false);
  /** Our own texts by their keys, so that they follow the language; others as a reason. */
  const [error, setError] = useState<Fault | { reason: string }>();

  // `loading` is state and trigger in one: 'busy' starts a load, and the other two values end here
  // at once.
  useEffect(() => {
    if (loading !== 'busy') return;
    // The cleanup sets this to false, so an answer that arrives after unmounting changes no state.
    let isCurrent = true;
    loadRemoteSubAgent().then(
      (loaded) => {
        if (!isCurrent) return;
        setForm(loaded);
        setLoading('done');
      },
      (failure) => {
        console.error('Error fetching remote sub agent providers:', failure);
        if (isCurrent) setLoading('failed');
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [loading]);

  const textOf = (shown: NonNullable<typeof error>) =>
    typeof shown === 'string' ? t(shown) : shown.reason;

  function showError(shown: NonNullable<typeof error>): void {
    // State keeps the key, so this copy follows the language, while the toast gets the text of the
    // moment.
    setError(shown);
    toast.error(textOf(shown));
  }

  /** Returns whether it was saved. An agent that is being turned off isn't validated. */
  async function save(sent: RemoteSubAgentForm, { isChecked }: { isChecked: boolean }) {
    const fault = isChecked && findFault(sent);
    if (fault) {
      showError(fault);
      return false;
    }
    // Taken before the validation is awaited, so that it notices an account left during the wait.
    const hasLeft = noticeLeaving();
    setIsSaving(true);
    setError(undefined);
    try {
      if (isChecked) {
        const description = await validateRemoteSubAgent(sent);
        // The key must not end up in the account of someone who has signed in since.
        if (hasLeft()) return false;
        toast.success(t('setting.validate-success'), { description });
      }
      // Each edit makes a new object, so `now === sent` below means that nothing was typed during
      // the save. Otherwise only the id is taken over, which `reset` and `toggle` need to know
      // that an agent is stored.
      const stored = await storeRemoteSubAgent(sent);
      // Keeps what was typed in the meantime.
      setForm((now) => (now === sent ? stored : { ...now, provider_id: stored.provider_id }));
      toast.success(t('setting.configuration-saved-successfully'));
      return true;
    } catch (failure) {
      console.error('Error saving remote sub agent:', failure);
      showError({ reason: reasonOf(failure, t('setting.failed-to-save-configuration')) });
      return false;
    } finally {
      // Also runs after the early return above, so the form doesn't stay busy.
      setIsSaving(false);
    }
  }

  const areSecondsWrong = error === 'setting.remote-sub-agent-wrong-seconds';
  return {
    form,
    isLoading: loading === 'busy',
    hasLoadFailed: loading === 'failed',
    // Makes the effect run again. During a load the value is 'busy' already, so no second one
    // starts.
    reload: () => setLoading('busy'),
    isSaving,
    error: error && textOf(error),
    areSecondsWrong,
    change(change: Partial<RemoteSubAgentForm>) {
      const isTiming = 'maxWallTimeSeconds' in change || 'pollIntervalSeconds' in change;
      // An error about required fields outlasts edits to the seconds, whereas edits elsewhere
      // clear any error.
      if (!isTiming || areSecondsWrong) setError(undefined);
      setForm((now) => ({ ...now, ...change }));
    },
    save: () => save(form, { isChecked: true }),
    async toggle(enabled: boolean) {
      // Handed to `save` directly, because `form` keeps its old value until the next render.
      const changed = { ...form, enabled };
      const fault = enabled && findFault(changed);
      if (fault) return showError(fault);
      setForm(changed);
      setError(undefined);
      // Nothing is stored yet, so turning off stays a matter of the form.
      if (!enabled && form.provider_id === undefined) return;
      const isSaved = await save(changed, { isChecked: enabled });
      // Puts back the switch alone, so edits made during the save survive.
      if (!isSaved) setForm((now) => ({ ...now, enabled: !enabled }));
    },
    async reset() {
      try {
        // The removal comes first, so if it fails the form and its id stay and the user can try
        // again.
        if (form.provider_id !== undefined) await removeRemoteSubAgent(form.provider_id);
        setForm(defaultRemoteSubAgentSettings());
        setError(undefined);
        toast.success(t('setting.reset-success'));
      } catch (failure) {
        console.error('Error resetting remote sub agent:', failure);
        toast.error(t('setting.reset-failed'));
      }
    },
  };
}
