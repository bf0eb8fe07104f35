import type { CloudTrigger, NewTrigger, TriggerConfigSchema } from '#api/automations.ts';
import { mergeChanges } from '#page/foundation/merge-changes.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { untilAnswered } from '#page/foundation/requests/repeat-lost-request.ts';
import { beginSaving, type Send } from '#page/foundation/requests/saving.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { tellFailure, toast } from '#page/kit/components/toaster.tsx';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { showTrigger, triggerKeys } from '../trigger-queries.ts';
import { tellSwitchFailure } from '../trigger-switch.ts';
import {
  activateTrigger,
  createTrigger,
  fetchTrigger,
  fetchTriggers,
  updateTrigger,
} from '../triggers-api.ts';
import {
  buildTriggerCreateRequest,
  buildTriggerUpdateRequest,
  hasInitialSchedule,
  type TriggerFormData,
  toTriggerFormData,
} from './trigger-form.ts';

/** Returns the automation as the cloud stored it; null if that failed, after telling the user. */
export async function saveTrigger(
  form: TriggerFormData,
  schema: TriggerConfigSchema | undefined,
  trigger?: CloudTrigger,
): Promise<CloudTrigger | null> {
  const { activeProjectId: projectId } = getProjectStore();
  if (!projectId) {
    toast.error(translate('triggers.project-id-required'));
    return null;
  }
  const { activeSpaceId, getProjectMeta } = getSpaceStore();
  const spaceId = getProjectMeta(projectId)?.spaceId ?? activeSpaceId;
  const send = beginSaving();
  try {
    const saved = trigger
      ? await changeTrigger(send, form, schema, trigger)
      : await createOnce(send, buildTriggerCreateRequest(form, schema, { spaceId, projectId }));
    showTrigger(saved);
    toast.success(translate(`triggers.${trigger ? 'updated' : 'created'}-successfully`));
    return !trigger && saved.status === 'inactive' ? await switchOn(send, saved) : saved;
  } catch (error) {
    console.error('Failed to save trigger:', error);
    tellFailure(error, translate(`triggers.failed-to-${trigger ? 'update' : 'create'}`), {
      description: reasonOf(error, ''),
    });
    return null;
  }
}

/** The cloud leaves a new one off for a reason that it only gives when asked to switch it on. */
async function switchOn(send: Send, created: CloudTrigger): Promise<CloudTrigger> {
  try {
    const active = await send(() => activateTrigger(created.id));
    showTrigger(active);
    return active;
  } catch (error) {
    tellSwitchFailure(error);
    return created;
  }
}

/** Keeps what another tab has changed since the form was opened. */
async function changeTrigger(
  send: Send,
  form: TriggerFormData,
  schema: TriggerConfigSchema | undefined,
  trigger: CloudTrigger,
): Promise<CloudTrigger> {
  const now = await send(() => fetchTrigger(trigger.id)).catch(() => trigger);
  const stored = toTriggerFormData(now);
  const { value: merged } = mergeChanges(toTriggerFormData(trigger), form, stored);
  // The times belong together.
  const { schedule, initialSchedule } = hasInitialSchedule(form) ? stored : form;
  const wanted = { ...merged, schedule, initialSchedule };
  return send(() => updateTrigger(now.id, buildTriggerUpdateRequest(wanted, schema, now)));
}

/** If only the answer was lost, the automation exists, and a second one would run every task twice. */
async function createOnce(send: Send, wanted: NewTrigger): Promise<CloudTrigger> {
  const { name, project_id, task_prompt, trigger_type, custom_cron_expression } = wanted;
  const listed = queryClient.getQueryData<CloudTrigger[]>(triggerKeys.list(project_id)) ?? [];
  return untilAnswered(async (isRepeated) => {
    const made = (isRepeated ? await send(() => fetchTriggers(project_id)) : []).find(
      (one) =>
        !listed.some(({ id }) => id === one.id) &&
        one.name === name &&
        one.task_prompt === task_prompt &&
        one.trigger_type === trigger_type &&
        one.custom_cron_expression === custom_cron_expression,
    );
    return made ?? send(() => createTrigger(wanted));
  });
}
