import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { ModelTrial } from '#api/backend.ts';
import type { ModelProvider, NewModelProvider } from '#api/cloud.ts';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { beginSaving } from '#page/foundation/requests/saving.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { tellFailure, toast } from '#page/kit/components/toaster.tsx';
import { appendV1Suffix, needsV1Suffix } from '../catalogue/endpoints.ts';
import { LLAMA_CPP_ID, type LocalModelPlatform, OLLAMA_ID } from '../catalogue/local-platforms.ts';
import type { CloudProviderEntry, SettingText } from '../catalogue/providers.ts';
import { beginChoice, makeDefault, VERIFIED } from '../default-model.ts';
import { findProvider, reloadModelProviders } from '../provider-records.ts';
import { takeRequestedProvider } from '../set-up-provider.ts';
import { checkLlamaCppHealth } from './model-lists.ts';
import {
  checkLocalForm,
  checkProviderForm,
  type ProviderForm,
  readLocalForm,
  readProviderForm,
  toLocalRecord,
  toLocalTrial,
  toProviderRecord,
  toTrial,
  withChange,
} from './provider-form.ts';
import { removeProvider, storeProvider, validateModel } from './save-provider.ts';

const STATUS_SHOWN_MS = 1000;

/** How the last save is going, drawn around the panel. */
export type ConfigCardStatus = 'idle' | 'configuring' | 'success' | 'error';

/** Our own texts by their keys, so that they follow the language; others as a reason. */
export type FieldErrors = Partial<Record<keyof ProviderForm, SettingText | { reason: string }>>;

/** What is under way with an entry. Only a trial can be cancelled. */
type SavingStep = 'trial' | 'storage' | 'reset';

/** The page's own state. Everything that is saved lives in the cloud. */
export interface ModelSettingsState {
  /** "cloud", or an entry of the catalogue by its id. */
  activePanel: string;
  cardStatus: ConfigCardStatus;
  /** What the user has changed in each entry since it was last saved. */
  drafts: Record<string, Partial<ProviderForm>>;
  fieldErrors: Record<string, FieldErrors>;
  /** By entry. */
  saving: Record<string, SavingStep | undefined>;
  /** The path was added to Ollama's address once; a user who removes it does so on purpose. */
  ollamaV1Appended: boolean;

  openPanel(panel: string): void;
  /** Also clears the errors of the changed fields. */
  edit(entryId: string, change: Partial<ProviderForm>): void;
  /** Completes an address that names only the server. Returns the form as it is then. */
  completeEndpoint(platformId: string, form: ProviderForm): ProviderForm;
  /** Returns whether it was saved. */
  saveCloudProvider(entry: CloudProviderEntry, form: ProviderForm): Promise<boolean>;
  saveLocalProvider(platform: LocalModelPlatform, form: ProviderForm): Promise<boolean>;
  /** A large model takes minutes to load, in which the user may change their mind. */
  cancelSaving(entryId: string): void;
  resetCloudProvider(entry: CloudProviderEntry, record: ModelProvider | undefined): Promise<void>;
  resetLocalProvider(platformId: string, record: ModelProvider | undefined): Promise<void>;
  dispose(): void;
}

interface Saving {
  read(record: ModelProvider | undefined): ProviderForm;
  check(form: ProviderForm): FieldErrors;
  /** Returns null if the model works. */
  validate(form: ProviderForm, signal: AbortSignal): Promise<FieldErrors | null>;
  toRecord(form: ProviderForm): NewModelProvider;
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

    function setStep(entryId: string, step?: SavingStep): void {
      set(({ saving }) => ({ saving: { ...saving, [entryId]: step } }));
    }

    async function save(
      entryId: string,
      shown: ProviderForm,
      { read, check, validate, toRecord, errorField }: Saving,
    ): Promise<boolean> {
      function findFaults(form: ProviderForm): FieldErrors | null {
        const faults = check(form);
        return Object.keys(faults).length > 0 ? faults : null;
      }
      const faults = findFaults(shown);
      if (faults) return refuse(entryId, faults);
      const send = beginSaving();
      const choice = beginChoice();
      const draft = get().drafts[entryId];
      const trial = new AbortController();
      const { signal } = trial;
      trials.set(entryId, trial);
      setErrors(entryId, {});
      setConfigCardStatus('configuring');
      setStep(entryId, 'trial');
      try {
        // Another tab may have saved what the user hasn't changed here.
        const known = findProvider(await send(reloadModelProviders), entryId);
        const form = withChange(read(known), draft);
        const errors = findFaults(form) ?? (await validate(form, signal));
        signal.throwIfAborted();
        if (errors) return refuse(entryId, errors);
        setStep(entryId, 'storage');
        const stored = await storeProvider(toRecord(form), send);
        forgetDraft(entryId, draft);
        const isDone = await send(() => makeDefault(stored, choice));
        setConfigCardStatus(isDone ? 'success' : 'error');
        return true;
      } catch (error) {
        if (error === signal.reason) {
          setConfigCardStatus('idle');
          return false;
        }
        console.error('Error saving provider:', error);
        const reason = reasonOf(error, translate('setting.failed-to-save-configuration'));
        return refuse(entryId, { [errorField]: { reason } });
      } finally {
        setStep(entryId);
        trials.delete(entryId);
      }
    }

    /** Keeps what the user has typed since it was this. */
    function forgetDraft(entryId: string, draft: Partial<ProviderForm> = {}): void {
      set(({ drafts: { [entryId]: latest = {}, ...drafts } }) => {
        const typed = Object.entries(latest).filter(
          ([field, value]) => value !== draft[field as keyof ProviderForm],
        );
        if (typed.length === 0) return { drafts };
        return { drafts: { ...drafts, [entryId]: Object.fromEntries(typed) } };
      });
    }

    async function reset(
      entryId: string,
      record: ModelProvider | undefined,
      emptied?: Partial<ProviderForm>,
    ): Promise<void> {
      const draft = get().drafts[entryId];
      setStep(entryId, 'reset');
      try {
        if (record) await removeProvider(record);
        forgetDraft(entryId, draft);
        if (emptied) {
          set(({ drafts }) => ({
            drafts: { ...drafts, [entryId]: { ...emptied, ...drafts[entryId] } },
          }));
        }
        setErrors(entryId, {});
        toast.success(translate('setting.reset-success'));
      } catch (error) {
        console.error('Error deleting model:', error);
        tellFailure(error, translate('setting.reset-failed'));
      } finally {
        setStep(entryId);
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
        const draft = { ...drafts[entryId], ...change };
        if (change.externalConfig) {
          draft.externalConfig = { ...drafts[entryId]?.externalConfig, ...change.externalConfig };
        }
        set({ drafts: { ...drafts, [entryId]: draft } });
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

      saveCloudProvider(entry, form) {
        const { id } = entry;
        return save(id, form, {
          read: (record) => readProviderForm(entry, record),
          check: (form) => checkProviderForm(id, form),
          async validate(form, signal) {
            const reason = await tryModel(toTrial(id, form), signal);
            return reason === null ? null : { apiKey: { reason } };
          },
          toRecord: (form) => toProviderRecord(id, form),
          errorField: 'apiKey',
        });
      },

      saveLocalProvider(platform, form) {
        const { id } = platform;
        return save(id, get().completeEndpoint(id, form), {
          read: (record) => readLocalForm(platform, record),
          check: checkLocalForm,
          async validate(form, signal) {
            if (id === LLAMA_CPP_ID) {
              await checkLlamaCppHealth(form.apiHost, signal);
              return null;
            }
            const reason = await tryModel(toLocalTrial(id, form), signal);
            if (reason === null) return null;
            showRefusal(reason);
            return {};
          },
          toRecord: (form) => toLocalRecord(id, form),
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
    id: VERIFIED,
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
