import type { InteractionDecision, PendingInteraction } from '#api/backend.ts';
import { localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import type { ChatTask, InteractionRequest } from '#page/run-engine/chat/task/task-types.ts';
import { hasRunEnded } from '../turn/turn-view.ts';

export type Decision = InteractionDecision['decision'];

/** Saves the user's decision for the run that waits for it. */
export async function submitInteractionDecision(
  interaction: InteractionRequest,
  {
    decisionRequestId,
    decision,
    actorId,
  }: { decisionRequestId: string; decision: Decision; actorId: string },
): Promise<void> {
  const { run_id: runId, interaction_id: interactionId, version, action_digest } = interaction;
  if (!runId) throw new Error('Missing durable Run id');
  const answer: { code?: number; text?: string } = await localPost(
    at('/runs/{runId}/interactions/{interactionId}/decisions', { runId, interactionId }),
    {
      decision_request_id: decisionRequestId,
      decision,
      expected_version: version ?? 0,
      action_digest,
      actor_type: 'user',
      actor_id: actorId,
      source: 'desktop',
      continue_active_attempt: true,
    },
  );
  pendingByRun.delete(runId);
  // A refusal comes as an answer too.
  if (answer?.code) throw new Error(answer.text);
}

export interface InteractionOption {
  id: string;
  label: string;
  value?: unknown;
}

/** The backend names an option by either of two fields. */
export function optionsOf({ options = [] }: InteractionRequest): InteractionOption[] {
  return options.map((option: InteractionOption & { option_id?: string }) => ({
    ...option,
    id: option.option_id ?? option.id,
  }));
}

const LISTING_MS = 3000;
const pendingByRun = new Map<string, Promise<PendingInteraction[]>>();

export async function isInteractionStillPending(interaction: InteractionRequest) {
  if (!interaction.run_id) return false;
  const pending = await listPending(interaction.run_id);
  const { interaction_id: id, version = 0, action_digest: digest } = interaction;
  return pending.some(
    (one) =>
      one.interaction_id === id &&
      (one.status === 'requested' || one.status === 'presented') &&
      (one.version ?? 0) === version &&
      (!digest || !one.action_digest || one.action_digest === digest),
  );
}

/** Many cards of a run ask at once: they share an answer for a moment. */
function listPending(runId: string): Promise<PendingInteraction[]> {
  const known = pendingByRun.get(runId);
  if (known) return known;
  const listing = localGet(at('/runs/{runId}/interactions', { runId }), { status: 'pending' }).then(
    ({ interactions }) => interactions ?? [],
  );
  const forget = () => {
    if (pendingByRun.get(runId) === listing) pendingByRun.delete(runId);
  };
  listing.then(() => setTimeout(forget, LISTING_MS), forget);
  pendingByRun.set(runId, listing);
  return listing;
}

/** Whether a question of a recorded or finished task is only shown. */
export function isInteractionReadOnly({
  interaction,
  activeTaskId,
  taskType,
  taskStatus,
  durableRunStatus,
}: {
  interaction: InteractionRequest;
  activeTaskId: string;
  taskType: ChatTask['type'];
  taskStatus: ChatTask['status'];
  durableRunStatus: ChatTask['durableRunStatus'];
}): boolean {
  if (taskType === 'share') return true;
  if (interaction.run_id === activeTaskId && !hasRunEnded(durableRunStatus)) return false;
  return taskType === 'replay' || taskStatus === 'finished';
}

const SECRET_TYPE = /password|secret|credential|token|key/i;

/** What stands for the decision afterwards; nothing of what was typed into a secret field. */
export function formatDecisionReceipt(
  interaction: InteractionRequest,
  decision: Decision,
  t: Translate,
): string | undefined {
  if ('option_id' in decision) {
    return optionsOf(interaction).find(({ id }) => id === decision.option_id)?.label;
  }
  if ('decision' in decision) {
    if (decision.decision === 'rejected') return t('chat.control-rejected');
    if (decision.scope === 'run') return t('chat.control-approved-run-receipt');
    if (decision.scope === 'space') return t('chat.control-approved-space-receipt');
    return t('chat.control-approved-once-receipt');
  }
  const { fields = [] } = interaction;
  if (fields.length === 0) return t('chat.control-form-submitted');
  return fields
    .map(({ id, label, type = 'text' }) => {
      const value = decision.values[id];
      if (SECRET_TYPE.test(type)) return `${label}: ${t('chat.control-redacted')}`;
      if (typeof value === 'string' || typeof value === 'number') return `${label}: ${value}`;
      if (typeof value !== 'boolean') return `${label}: ${t('chat.control-submitted')}`;
      return `${label}: ${value ? t('chat.control-yes') : t('chat.control-no')}`;
    })
    .join('\n');
}

/** Stays the same when a decision is sent again, so that the run takes it once. */
export function newDecisionRequestId(): string {
  // Pages that aren't served securely lack it.
  return (
    globalThis.crypto?.randomUUID?.() ??
    `interaction-${Date.now()}-${Math.random().toString(16).slice(2)}`
  );
}
