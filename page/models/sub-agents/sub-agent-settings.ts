/*
 * Keeps the remote agent's form and its actions in a store outside React, so that a save goes on
 * when the page is left. `load` comes first and sets `known`, the values last seen in the cloud. A
 * save merges three versions, `known`, the form on screen and a fresh read, then validates and
 * stores the result. `toggle` runs the same save by way of `switches`, which can also save the
 * switch without any form. `dispose` decides whether the next `openSubAgentSettings` gets this
 * store or a new one.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { mergeChanges } from '#page/foundation/merge-changes.ts';
import { openChoices } from '#page/foundation/requests/choices.ts';
import { beginSaving } from '#page/foundation/requests/saving.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { tellFailure, toast } from '#page/kit/components/toaster.tsx';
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

/**
 * Follows the text keys that `findFault` returns, so a new fault there is covered here as well.
 */
type Fault = NonNullable<ReturnType<typeof findFault>>;

export interface SubAgentSettings {
  form: RemoteSubAgentForm;
  loading: 'busy' | 'done' | 'failed';
  /** What is under way. */
  step?: 'save' | 'reset';
  /** Our own texts by their keys, so that they follow the language; others as a reason. */
  error?: Fault | { reason: string };

  load(): Promise<void>;
  change(change: Partial<RemoteSubAgentForm>): void;
  /** Returns whether it was saved. */
  save(): Promise<boolean>;
  toggle(enabled: boolean): Promise<void>;
  reset(): Promise<void>;
  /** Call this when the page is left. */
  dispose(): void;
}

/** Kept if the user leaves the page while something is under way. */
let unfinished: { settings: StoreApi<SubAgentSettings>; hasLeft(): boolean } | null = null;

/**
 * The store opened last. `switches` lives outside the stores and reaches the form on screen
 * through this.
 */
let shown: StoreApi<SubAgentSettings> | null = null;

/**
 * There is one agent, so one fixed key for its switch is enough.
 */
const ID = 'remote agent';

const switches = openChoices<boolean, RemoteSubAgentForm>('sub-agent switch', {
  async read() {
    const stored = await loadRemoteSubAgent();
    // A form without an id holds just the defaults, so it counts as nothing stored.
    return stored.provider_id === undefined ? undefined : stored;
  },
  valueOf: ({ enabled }) => enabled,
  async save(_id, enabled) {
    // Starts from the stored settings and changes the switch alone, so unsaved text from a form
    // doesn't go along.
    const form = { ...(await loadRemoteSubAgent()), enabled };
    // Turning off skips the check, so an agent that no longer answers can still be turned off.
    if (enabled) await validateRemoteSubAgent(form);
    return storeRemoteSubAgent(form);
  },
  onResumed(_id, failure) {
    if (failure) {
      toast.error(reasonOf(failure, translate('setting.failed-to-save-configuration')));
    }
    // The user may have typed something since.
    const show = ({ enabled }: RemoteSubAgentForm) =>
      shown?.setState(({ form }) => ({ form: { ...form, enabled } }));
    // Reads the stored value after a failure too, so the switch shows what really holds. If the
    // read fails, the switch stays as it is.
    loadRemoteSubAgent().then(show, () => {});
  },
});

/** Shows a user who returns how their save goes, or how it went. */
export function openSubAgentSettings(): StoreApi<SubAgentSettings> {
  // A store left in the middle of a step is taken up again unless its account has been left since.
  // Otherwise its form could show one user's key to another.
  shown = unfinished && !unfinished.hasLeft() ? unfinished.settings : createSubAgentSettings();
  return shown;
}

/** The form of the remote agent, and what can be done with it. */
function createSubAgentSettings(): StoreApi<SubAgentSettings> {
  /** The form without the user's changes. */
  let known = defaultRemoteSubAgentSettings();

  return createStore<SubAgentSettings>()((set, get, settings) => {
    function showError(error: Fault | { reason: string }): void {
      set({ error });
      toast.error(typeof error === 'string' ? translate(error) : error.reason);
    }

    /** An agent that is being turned off isn't validated. */
    async function save(shown: RemoteSubAgentForm, isChecked: boolean): Promise<boolean> {
      // This is false without a check and null without a fault, so only a text key stops the save.
      const fault = isChecked && findFault(shown);
      if (fault) {
        showError(fault);
        return false;
      }
      // Both are taken before the first await, so they belong to the account in which the save
      // began.
      const send = beginSaving();
      const hasLeft = noticeLeaving();
      set({ step: 'save', error: undefined });
      try {
        // Another tab may have saved what the user hasn't changed here.
        const wanted = mergeChanges(known, shown, await send(loadRemoteSubAgent)).value;
        // The merged values are checked, and they may differ from the screen: with `known` and the
        // form both at 'sk' and 'newer' in the cloud, 'newer' is sent. A refusal throws, so
        // nothing is stored then.
        if (isChecked) {
          const description = await validateRemoteSubAgent(wanted);
          // Whoever has signed in since knows nothing of it.
          await send(async () =>
            toast.success(translate('setting.validate-success'), { description }),
          );
        }
        const stored = await storeRemoteSubAgent(wanted, send);
        // Becomes the base of the next merge, so values just saved no longer count as the user's
        // changes. The form below is compared with `shown` instead: '9' typed during the save
        // differs from it and stays.
        known = stored;
        // Keeps what was typed in the meantime.
        set(({ form }) => ({ form: mergeChanges(shown, form, stored).value }));
        toast.success(translate('setting.configuration-saved-successfully'));
        return true;
      } catch (failure) {
        console.error('Error saving remote sub agent:', failure);
        const reason = reasonOf(failure, translate('setting.failed-to-save-configuration'));
        if (!hasLeft()) showError({ reason });
        return false;
      } finally {
        // Runs however the save ends. A step left behind would keep the switch busy and make
        // `dispose` hold on to the store.
        set({ step: undefined });
      }
    }

    // Starts as 'busy' although nothing is loading yet, so the page shows its loading state from
    // the first render.
    return {
      form: known,
      loading: 'busy',

      async load() {
        set({ loading: 'busy' });
        try {
          known = await loadRemoteSubAgent();
          // A choice held by `switches` goes before the stored value, and `??` lets a choice of
          // false count too. `known` still keeps what the cloud has.
          const enabled = switches.find(ID) ?? known.enabled;
          set({ form: { ...known, enabled }, loading: 'done' });
        } catch (failure) {
          console.error('Error fetching remote sub agent providers:', failure);
          set({ loading: 'failed' });
        }
      },

      change(change) {
        const isTiming = 'maxWallTimeSeconds' in change || 'pollIntervalSeconds' in change;
        const areSecondsWrong = get().error === 'setting.remote-sub-agent-wrong-seconds';
        // New seconds can't cure an error about the other fields, so that one stays. A change to
        // any other field clears whatever error is shown.
        if (!isTiming || areSecondsWrong) set({ error: undefined });
        set(({ form }) => ({ form: { ...form, ...change } }));
      },

      save: () => save(get().form, true),

      async toggle(enabled) {
        const changed = { ...get().form, enabled };
        // Checked before the form changes, so the switch stays off if something is missing.
        const fault = enabled && findFault(changed);
        if (fault) return showError(fault);
        set({ form: changed, error: undefined });
        // No agent is stored, so there is nothing to turn off in the cloud.
        if (!enabled && changed.provider_id === undefined) return;
        // Sends the whole form, typed text included. `save` reports failure by returning false,
        // which has to become an exception here for the `catch` below to see it.
        const saveForm = async () => {
          if (await save(changed, enabled)) return changed;
          throw new Error('The user knows why');
        };
        // On failure only the switch goes back, and other fields keep what was typed. `save` has
        // already shown the reason, so the error itself is dropped.
        await switches
          .choose(ID, enabled, !enabled, saveForm)
          .catch(() => set(({ form }) => ({ form: { ...form, enabled: !enabled } })));
      },

      async reset() {
        const { form: shown } = get();
        set({ step: 'reset' });
        try {
          // Without an id nothing was stored, and only the form is reset.
          if (shown.provider_id !== undefined) await removeRemoteSubAgent(shown.provider_id);
          // Set after the removal, so a failed reset leaves both `known` and the form untouched.
          known = defaultRemoteSubAgentSettings();
          // Keeps what was typed in the meantime.
          set(({ form }) => ({ form: mergeChanges(shown, form, known).value, error: undefined }));
          toast.success(translate('setting.reset-success'));
        } catch (failure) {
          console.error('Error resetting remote sub agent:', failure);
          tellFailure(failure, translate('setting.reset-failed'));
        } finally {
          set({ step: undefined });
        }
      },

      dispose() {
        // With no step under way, the next visit starts with a new store and unsaved text is gone.
        unfinished = get().step ? { settings, hasLeft: noticeLeaving() } : null;
      },
    };
  });
}
