import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { ModelTrial } from '#api/backend.ts';
import type { ModelProvider, NewModelProvider } from '#api/cloud.ts';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { appendV1Suffix, needsV1Suffix } from '../catalogue/endpoints.ts';
import { LLAMA_CPP_ID, OLLAMA_ID } from '../catalogue/local-platforms.ts';
import type { CloudProviderEntry, SettingText } from '../catalogue/providers.ts';
import { makeDefault, noticeChoice } from '../default-model.ts';
import { takeRequestedProvider } from '../set-up-provider.ts';
import { checkLlamaCppHealth } from './model-lists.ts';
import {
  checkLocalForm,
  checkProviderForm,
  type ProviderForm,
  toLocalRecord,
  toLocalTrial,
  toProviderRecord,
  toTrial,
} from './provider-form.ts';
import { removeProvider, storeProvider, validateModel } from './save-provider.ts';

const STATUS_SHOWN_MS = 1000;

/** How the last save is going, drawn around the panel. */
export type ConfigCardStatus = 'idle' | 'configuring' | 'success' | 'error';

/** Our own texts by their keys, so that they follow the language; others as a reason. */
export type FieldErrors = Partial<Record<keyof ProviderForm, SettingText | { reason: string }>>;

/** The page's own state. Everything that is saved lives in the cloud. */
export interface ModelSettingsState {
  /** "cloud", or an entry of the catalogue by its id. */
  activePanel: string;
  cardStatus: ConfigCardStatus;
  /** What the user has changed in each entry since it was last saved. */
  drafts: Record<string, Partial<ProviderForm>>;
  fieldErrors: Record<string, FieldErrors>;
  saving: Record<string, boolean>;
  /** The path was added to Ollama's address once; a user who removes it does so on purpose. */
  ollamaV1Appended: boolean;

  openPanel(panel: string): void;
  /** Also clears the errors of the changed fields. */
  edit(entryId: string, change: Partial<ProviderForm>): void;
  /** Completes an address that names only the server. Returns the form as it is then. */
  completeEndpoint(platformId: string, form: ProviderForm): ProviderForm;
  /** Returns whether it was saved. */
  saveCloudProvider(entryId: string, form: ProviderForm): Promise<boolean>;
  saveLocalProvider(platformId: string, form: ProviderForm): Promise<boolean>;
  /** A large model takes minutes to load, in which the user may change their mind. */
  cancelSaving(entryId: string): void;
  resetCloudProvider(entry: CloudProviderEntry, record: ModelProvider | undefined): Promise<void>;
  resetLocalProvider(platformId: string, record: ModelProvider | undefined): Promise<void>;
  dispose(): void;
}

interface Saving {
  /** Returns null if the model works. */
  validate(signal: AbortSignal): Promise<FieldErrors | null>;
  record: NewModelProvider;
  /** The field that shows why it couldn't be saved. */
  errorField: keyof ProviderForm;
}

/** Kept if the user leaves the page while a model is being tried. */
let unfinished: { settings: StoreApi<ModelSettingsState>; hasLeft(): boolean } | null = null;

/** Shows a user who returns how their trial goes, or how it went. */
export function openModelSettings(): StoreApi<ModelSettingsState> {
  const settings =
    unfinished && !unfinished.hasLeft() ? unfinished.settings : createModelSettings();
  const provider = takeRequestedProvider();
  if (provider) settings.getState().openPanel(provider);
  return settings;
}

export function createModelSettings(): StoreApi<ModelSettingsState> {
  let statusTimer: ReturnType<typeof setTimeout> | undefined;
  const trials = new Map<string, AbortController>();

  return createStore<ModelSettingsState>()((set, get, settings) => {
    function setConfigCardStatus(cardStatus: ConfigCardStatus): void {
      clearTimeout(statusTimer);
      set({ cardStatus });
      if (cardStatus === 'configuring') return;
      statusTimer = setTimeout(() => set({ cardStatus: 'idle' }), STATUS_SHOWN_MS);
    }

    function setErrors(entryId: string, errors: FieldErrors): void {
      set(({ fieldErrors }) => ({ fieldErrors: { ...fieldErrors, [entryId]: errors } }));
    }

    function refuse(entryId: string, errors: FieldErrors): false {
      setErrors(entryId, errors);
      setConfigCardStatus('error');
      return false;
    }

    async function save(
      entryId: string,
      { validate, record, errorField }: Saving,
    ): Promise<boolean> {
      const hasLeft = noticeLeaving();
      const hasChosenOther = noticeChoice();
      const draft = get().drafts[entryId];
      const trial = new AbortController();
      trials.set(entryId, trial);
      setErrors(entryId, {});
      setConfigCardStatus('configuring');
      set(({ saving }) => ({ saving: { ...saving, [entryId]: true } }));
      try {
        const errors = await validate(trial.signal);
        // The key must not end up in the account of someone who has signed in since.
        if (hasLeft()) return false;
        if (errors) return refuse(entryId, errors);
        const stored = await storeProvider(record);
        // Keeps what was typed in the meantime.
        if (get().drafts[entryId] === draft) dropDraft(entryId);
        const isDone = hasChosenOther() || (await makeDefault(stored));
        setConfigCardStatus(isDone ? 'success' : 'error');
        return true;
      } catch (error) {
        if (error === trial.signal.reason) {
          setConfigCardStatus('idle');
          return false;
        }
        console.error('Error saving provider:', error);
        const reason = reasonOf(error, translate('setting.failed-to-save-configuration'));
        return refuse(entryId, { [errorField]: { reason } });
      } finally {
        set(({ saving }) => ({ saving: { ...saving, [entryId]: false } }));
        trials.delete(entryId);
      }
    }

    function dropDraft(entryId: string): void {
      set(({ drafts: { [entryId]: _, ...drafts } }) => ({ drafts }));
    }

    async function reset(
      entryId: string,
      record: ModelProvider | undefined,
      draft?: Partial<ProviderForm>,
    ): Promise<void> {
      try {
        if (record) await removeProvider(record);
        dropDraft(entryId);
        if (draft) set(({ drafts }) => ({ drafts: { ...drafts, [entryId]: draft } }));
        setErrors(entryId, {});
        toast.success(translate('setting.reset-success'));
      } catch (error) {
        console.error('Error deleting model:', error);
        toast.error(translate('setting.reset-failed'));
      }
    }

    return {
      activePanel: 'cloud',
      cardStatus: 'idle',
      drafts: {},
      fieldErrors: {},
      saving: {},
      ollamaV1Appended: false,

      openPanel: (activePanel) => set({ activePanel }),

      edit(entryId, change) {
        const { drafts, fieldErrors } = get();
        const cleared = Object.keys(change).map((field) => [field, undefined]);
        set({ drafts: { ...drafts, [entryId]: { ...drafts[entryId], ...change } } });
        setErrors(entryId, { ...fieldErrors[entryId], ...Object.fromEntries(cleared) });
      },

      completeEndpoint(platformId, form) {
        const isComplete = platformId !== OLLAMA_ID || !needsV1Suffix(form.apiHost);
        if (isComplete || get().ollamaV1Appended) return form;
        const apiHost = appendV1Suffix(form.apiHost);
        set({ ollamaV1Appended: true });
        get().edit(platformId, { apiHost });
        return { ...form, apiHost };
      },

      async saveCloudProvider(entryId, form) {
        const problems = checkProviderForm(entryId, form);
        if (Object.keys(problems).length > 0) return refuse(entryId, problems);
        return save(entryId, {
          async validate(signal) {
            const reason = await tryModel(toTrial(entryId, form), signal);
            return reason === null ? null : { apiKey: { reason } };
          },
          record: toProviderRecord(entryId, form),
          errorField: 'apiKey',
        });
      },

      async saveLocalProvider(platformId, entered) {
        const form = get().completeEndpoint(platformId, entered);
        const problems = checkLocalForm(form);
        if (Object.keys(problems).length > 0) return refuse(platformId, problems);
        return save(platformId, {
          async validate(signal) {
            if (platformId === LLAMA_CPP_ID) {
              await checkLlamaCppHealth(form.apiHost, signal);
              return null;
            }
            const reason = await tryModel(toLocalTrial(platformId, form), signal);
            if (reason === null) return null;
            showRefusal(reason);
            return {};
          },
          record: toLocalRecord(platformId, form),
          errorField: 'apiHost',
        });
      },

      cancelSaving: (entryId) => trials.get(entryId)?.abort(),

      resetCloudProvider({ id, externalConfig = [] }, record) {
        const emptied = Object.fromEntries(externalConfig.map(({ key }) => [key, '']));
        return reset(
          id,
          record,
          externalConfig.length > 0 ? { externalConfig: emptied } : undefined,
        );
      },

      async resetLocalProvider(platformId, record) {
        await reset(platformId, record);
        if (platformId === OLLAMA_ID) set({ ollamaV1Appended: false });
      },

      dispose() {
        unfinished = trials.size > 0 ? { settings, hasLeft: noticeLeaving() } : null;
        clearTimeout(statusTimer);
        toast.dismiss(REFUSAL);
      },
    };
  });
}

/** The notice of a refusal, which stays until it is closed, the next try begins or the page is left. */
const REFUSAL = 'model-refused';

async function tryModel(trial: ModelTrial, signal: AbortSignal): Promise<string | null> {
  toast.dismiss(REFUSAL);
  const hasLeft = noticeLeaving();
  const reason = await validateModel(trial, signal);
  // Whoever has signed in since knows nothing of it.
  if (hasLeft()) return null;
  if (reason !== null) return reason;
  toast.success(translate('setting.validate-success'), {
    description: translate(
      'setting.the-model-has-been-verified-to-support-function-calling-which-is-required-to-use-quelix',
    ),
  });
  return null;
}

/** It may be the address, the model or the server itself, so it belongs to no field. */
function showRefusal(description: string): void {
  toast.error(translate('setting.validate-failed'), {
    id: REFUSAL,
    description,
    duration: Number.POSITIVE_INFINITY,
    action: { label: translate('setting.close'), onClick: () => toast.dismiss(REFUSAL) },
  });
}

export const ModelSettingsContext = createContext<StoreApi<ModelSettingsState> | null>(null);

export function useModelSettings<Selected>(
  select: (state: ModelSettingsState) => Selected,
): Selected {
  const store = useContext(ModelSettingsContext);
  if (!store) throw new Error('ModelSettingsContext is required');
  return useStore(store, select);
}
