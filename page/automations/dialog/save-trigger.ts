import type { CloudTrigger, NewTrigger, TriggerConfigSchema } from '#api/automations.ts';
import { isSameJson } from '#page/foundation/json-value.ts';
import { mergeChanges } from '#page/foundation/merge-changes.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { untilAnswered } from '#page/foundation/requests/repeat-lost-request.ts';
import { beginSaving, type Send } from '#page/foundation/requests/saving.ts';
import { RequestError, reasonOf } from '#page/foundation/requests/service-response.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { tellFailure, toast } from '#page/kit/components/toaster.tsx';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { showTrigger, triggerKeys } from '../trigger-queries.ts';
import { tellSwitchFailure } from '../trigger-switch.ts';
import {
  activateTrigger,
  createTrigger,
  deleteTrigger,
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

/**
 * The new automation of one dialog. If no answer came to what was `sent`, it may exist all the same, and a second
 * one would run every task twice.
 */
export interface Creation {
  sent?: NewTrigger;
  /** The ids of the automations that were there before, if the page knew them. */
  earlier?: number[];
}

/**
 * Returns the automation as the cloud stored it; null if that failed, after telling the user. Hand over the same
 * `creation` each time that the user presses "Create" in a dialog.
 */
export async function saveTrigger(
  form: TriggerFormData,
  schema: TriggerConfigSchema | undefined,
  trigger?: CloudTrigger,
  creation: Creation = {},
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
    const change = (known: CloudTrigger) => changeTrigger(send, form, schema, known);
    const create = () => {
      const wanted = buildTriggerCreateRequest(form, schema, { spaceId, projectId });
      return createOnce(send, wanted, creation, change);
    };
    const saved = await (trigger ? change(trigger) : create());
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

/** `change` turns an automation that was made from an earlier state of the form into the one that is wanted. */
async function createOnce(
  send: Send,
  wanted: NewTrigger,
  creation: Creation,
  change: (made: CloudTrigger) => Promise<CloudTrigger>,
): Promise<CloudTrigger> {
  creation.earlier ??= queryClient
    .getQueryData<CloudTrigger[]>(triggerKeys.list(wanted.project_id))
    ?.map(({ id }) => id);
  return untilAnswered(async () => {
    const made = await findCreated(send, creation);
    if (made) return isSameJson(creation.sent, wanted) ? made : change(made);
    creation.sent = wanted;
    return send(() => createTrigger(wanted)).catch((error) => {
      if (isRefused(error)) creation.sent = undefined;
      throw error;
    });
  });
}

async function findCreated(
  send: Send,
  { sent, earlier }: Creation,
): Promise<CloudTrigger | undefined> {
  if (!sent) return undefined;
  const { name, project_id, task_prompt, trigger_type, custom_cron_expression } = sent;
  const listed = await send(() => fetchTriggers(project_id));
  const [made, ...twins] = listed.filter(
    (one) =>
      !earlier?.includes(one.id) &&
      one.name === name &&
      one.task_prompt === task_prompt &&
      one.trigger_type === trigger_type &&
      one.custom_cron_expression === custom_cron_expression,
  );
  // Browsers send a request again by themselves if the service closes a connection that has worked before.
  if (earlier) for (const { id } of twins) await send(() => deleteTrigger(id));
  return made;
}

/** Whether the cloud has surely stored nothing. */
function isRefused(error: unknown): boolean {
  return error instanceof RequestError && error.status < 500;
}
