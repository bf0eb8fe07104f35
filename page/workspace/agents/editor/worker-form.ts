import type { OwnWorker, SelectedTool } from '#page/foundation/account/workers.ts';
import type { WorkerDraft } from './save-worker.ts';
import type { ModelOption, ModelPlatform } from './use-model-options.ts';

/** The contents of the editor's fields. */
export interface WorkerForm {
  name: string;
  description: string;
  tools: SelectedTool[];
  hasOwnModel: boolean;
  /** Null until the user chooses one. */
  model: { platform: ModelPlatform; value?: string } | null;
}

type ModelOptions = Record<ModelPlatform, ModelOption[]>;

export function formOf(worker: OwnWorker | undefined): WorkerForm {
  const { name = '', description = '', selectedTools = [] } = worker?.workerInfo ?? {};
  const hasOwnModel = worker?.workerInfo?.model_provider_id !== undefined;
  return { name, description, tools: selectedTools, hasOwnModel, model: null };
}

/** The model that the form shows. An edited worker keeps its own, also while the lists are missing. */
export function shownModel(
  { model }: WorkerForm,
  options: ModelOptions,
  edited: OwnWorker | undefined,
): { platform: ModelPlatform; option?: ModelOption } {
  const savedId = edited?.workerInfo?.model_provider_id;
  if (!model && savedId !== undefined) {
    const isSaved = ({ providerId }: ModelOption) => providerId === savedId;
    const local = options.local.find(isSaved);
    return local
      ? { platform: 'local', option: local }
      : { platform: 'custom', option: options.custom.find(isSaved) };
  }
  const platform = model?.platform ?? 'quelix';
  const [first] = options[platform];
  return {
    platform,
    option: options[platform].find(({ value }) => value === model?.value) ?? first,
  };
}

/**
 * Whether the user wants one of their own models for the worker, but there is none to choose. Saved like that, it
 * would send its questions to the service of the session's model.
 */
export function lacksOwnModel(
  form: WorkerForm,
  options: ModelOptions,
  areOwnKnown: boolean,
  edited: OwnWorker | undefined,
): boolean {
  const { platform, option } = shownModel(form, options, edited);
  if (!form.hasOwnModel || platform === 'quelix' || option) return false;
  return form.model !== null || areOwnKnown;
}

export function draftOf(
  form: WorkerForm,
  options: ModelOptions,
  edited: OwnWorker | undefined,
): WorkerDraft {
  const { name, description, tools, hasOwnModel, model } = form;
  if (!hasOwnModel) return { name, description, tools };
  const { option } = shownModel(form, options, edited);
  const savedId = model ? undefined : edited?.workerInfo?.model_provider_id;
  return {
    name,
    description,
    tools,
    providerId: option?.providerId ?? savedId,
    model: option?.config,
  };
}
