/*
 * Stands in for the journal while it lags behind the chat, with made-up nodes for the question,
 * the final answer, the run's status and replies to open questions. `optimisticNodes` picks the
 * journal's nodes of the task's run, then adds a node where they have no counterpart yet. Nothing
 * is stored between calls, so a made-up node is gone as soon as the journal has the real one.
 * `TimelineReader` appends the result to the journal's nodes before it groups them by run.
 */
import { type ChatMessage, type ChatTask, isFailure } from '#page/run-engine/chat/index.ts';
import type { MessageNode, RunStatusNode, TimelineNode } from '#page/run-engine/events/index.ts';
import { readHumanInput } from '../work-log/human-inputs.ts';
import { isUserQuery } from './timeline-run.ts';

export interface ShownTask {
  projectId: string;
  taskId: string;
  task: ChatTask;
}

/** What the chat knows about its task before the journal does, or if there is no journal. */
export function optimisticNodes(
  { projectId, taskId, task }: ShownTask,
  nodes: readonly TimelineNode[],
): TimelineNode[] {
  const { messages, status, type, createdAt } = task;
  const durable = nodes.filter(({ runId }) => runId === taskId);
  const asked = messages.findLast(
    ({ role, interactionResponseTo }) => role === 'user' && !interactionResponseTo,
  );
  const isAskedLast = asked && !type && !durable.some(isUserQuery);
  // A single journal node of this run is enough to rule out an answer from the chat.
  const isOver = status === 'finished' && durable.length === 0;
  const answer = isOver
    ? messages.findLast(({ role, content }) => role === 'agent' && content.trim())
    : undefined;

  // Ids are built from task and message ids, so they stay the same from call to call. Without a
  // start time `createdAt` is empty, which `compareRuns` places last.
  const base = (name: string, runSequence: number) => ({
    id: `optimistic-${name}`,
    eventId: `optimistic-${name}`,
    projectId,
    runId: taskId,
    runSequence,
    createdAt: createdAt ? new Date(createdAt).toISOString() : '',
    cloudCursor: null,
    legacyStep: null,
  });
  const own: TimelineNode[] = [];
  if (isAskedLast) {
    own.push({
      ...base(`user:${taskId}:${asked.id}`, 0),
      ...toMessage(asked, 'query'),
      eventType: 'ui.optimistic_user_query',
    });
  }
  if (answer) {
    own.push({
      ...base(`terminal:${taskId}:${answer.id}`, 1),
      ...toMessage(answer, 'final'),
      eventType: 'ui.optimistic_terminal_response',
    });
  }
  const runStatus = answer ? outcomeOf(task, answer) : 'pending';
  const hasStatus = durable.some(({ kind }) => kind === 'run_status');
  // A finished task without an answer gets no status, as `runStatus` would wrongly say `pending`.
  if (isAskedLast && !hasStatus && (answer || status !== 'finished')) {
    own.push({
      ...base(`run:${taskId}`, 2),
      kind: 'run_status',
      status: runStatus,
      eventType: `ui.optimistic_run_${runStatus}`,
    });
  }
  // The highest safe integer sorts the reply behind the journal's numbered nodes.
  // `resolveInteractionRequests` can then fold it into its question by `interactionId`.
  for (const { id, response } of answersUnderWay(messages, durable)) {
    own.push({
      ...base(`answer:${taskId}:${id}`, Number.MAX_SAFE_INTEGER),
      kind: 'message',
      role: 'user',
      content: response,
      purpose: 'interaction_response',
      status: 'complete',
      interactionId: id,
      interactionResponse: true,
      eventType: 'ui.optimistic_answer',
    });
  }
  return own;
}

/** The answers to questions that are still open in the journal. */
function answersUnderWay(messages: ChatMessage[], durable: readonly TimelineNode[]) {
  const asked = new Set<string>();
  const settled = new Set<string>();
  for (const node of durable) {
    if (node.kind === 'interaction' && node.interactionId) {
      (node.status === 'requested' ? asked : settled).add(node.interactionId);
    } else if (node.kind === 'message' && node.interactionResponse && node.interactionId) {
      settled.add(node.interactionId);
    }
  }
  return messages.flatMap((ask) => {
    const id = ask.step === 'ask' && ask.interaction?.interaction_id;
    // An id can be in both sets, since the journal keeps the request after its answer; `settled`
    // wins.
    if (!id || !asked.has(id) || settled.has(id)) return [];
    const { response } = readHumanInput(ask, messages);
    return response ? [{ id, response }] : [];
  });
}

function toMessage({ role, content, attaches }: ChatMessage, purpose: MessageNode['purpose']) {
  return {
    kind: 'message' as const,
    role: role === 'user' ? ('user' as const) : ('assistant' as const),
    content,
    purpose,
    status: 'complete' as const,
    attachments: attaches,
  };
}

/**
 * Failure is tested first, so a failed answer counts even if the run was stopped. Any status not
 * named here, or none, becomes `completed`.
 */
function outcomeOf({ durableRunStatus }: ChatTask, answer: ChatMessage): RunStatusNode['status'] {
  if (durableRunStatus === 'failed' || isFailure(answer)) return 'failed';
  if (durableRunStatus === 'cancelled' || durableRunStatus === 'stopped') return 'cancelled';
  return durableRunStatus === 'interrupted' ? 'interrupted' : 'completed';
}
