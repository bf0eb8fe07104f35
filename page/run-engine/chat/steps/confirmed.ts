/*
 * Reacts when the backend accepts a message. The first confirmation only marks the current task as
 * pending, and so does any in a journal. A later one opens the follow-up task: the user's message
 * moves over from the previous task, the stream is pointed at the new one, and a history record
 * and execution report are made for it. Timing of the first token starts here in every case.
 */
import type { Given } from '../../transcript/folds/fold.ts';
import { getProjects } from '../neighbours.ts';
import { reportExecutionStatus } from '../reporting/execution-report.ts';
import { createHistory } from '../reporting/run-history.ts';
import { feedTask, type RunStream, taskOf, updateTaskOf } from '../stream/run-stream.ts';
import { userMessage } from '../task/task.ts';
import { ttftRecords } from '../task/task-registries.ts';
import type { ChatMessage } from '../task/task-types.ts';

/** The backend has accepted a message. The first one is the message that opened the stream. */
export async function confirmed(run: RunStream, { question }: Given<'confirmed'>): Promise<void> {
  // Read before the flag is cleared on the next line, since the old value decides whether this
  // confirmation opens a task.
  const { isFirstConfirmDue, isJournal, projectId, start } = run;
  run.isFirstConfirmDue = false;
  const opensTask = !isFirstConfirmDue && !isJournal && projectId && (question || start.question);
  // Not awaited yet: openFollowUp switches the stream before it returns, so the lines below
  // already work on the new task, and their timing doesn't include the history request.
  const posted = opensTask ? openFollowUp(run, projectId, question) : undefined;
  if (!opensTask) updateTaskOf(run, { status: 'pending', hasWaitConfirm: false });

  ttftRecords.set(run.taskId, { confirmedAt: performance.now(), firstTokenLogged: false });
  console.log(
    `[TTFT] Task ${run.taskId} confirmed at ${new Date().toISOString()}, starting TTFT measurement`,
  );
  if (!run.type && run.sessionMode === 'single-agent') {
    // A start time that is already set is kept, so a further confirmation doesn't restart the
    // clock.
    updateTaskOf(run, ({ taskTime }) => ({ taskTime: taskTime || Date.now() }));
  }
  await posted;
}

/** The stream continues with the next task, which may already have been created. */
function openFollowUp(run: RunStream, projectId: string, question?: string): Promise<void> {
  const { type, start } = run;
  const previous = taskOf(run);
  const { nextTaskId } = run.store.getState();
  // Playbacks don't use an announced id, because it belongs to a live run.
  const announced = type ? null : nextTaskId;
  // If the stream already feeds the announced task, there is nothing to create or move.
  const isFed = announced === run.taskId;
  const placed = isFed
    ? null
    : getProjects().appendInitChatStore(projectId, announced ?? undefined);
  if (placed) {
    const said = previous?.messages.at(-1);
    // A reply belongs to its question, not to the next task.
    const moved = said?.role === 'user' && !said.interactionResponseTo ? said : undefined;
    // Has to happen before feedTask, while run.store and run.taskId still mean the previous task.
    if (moved) run.store.getState().removeMessage(run.taskId, moved.id);
    feedTask(run, placed.chatStore, placed.taskId);
    // The question is added only if the new task has no user message yet, so a task that was
    // created ahead with its message doesn't show it twice. A trigger's nextExecutionId becomes
    // the new task's executionId.
    updateTaskOf(run, ({ messages, sessionMode }) => ({
      hasMessages: true,
      sessionMode: sessionMode ?? previous?.sessionMode,
      ...(previous?.nextExecutionId && {
        executionId: previous.nextExecutionId,
        source: 'trigger',
      }),
      ...(type === 'replay' && { type, delayTime: start.delay ?? 0 }),
      messages: messages.some(({ role }) => role === 'user')
        ? messages
        : [...messages, askedWith(moved)],
    }));
    console.log('[NEW CHATSTORE] Created for ', projectId);
  }
  updateTaskOf(run, { isPending: false });
  // A later task or another stream must not use the announced id again.
  if (!type) run.store.getState().setNextTaskId(null);
  // Playbacks leave no trace in the history or reports.
  return type ? Promise.resolve() : report(run, question);

  function askedWith(moved: ChatMessage | undefined): ChatMessage {
    // Files sent with the moved message win. Otherwise those of the previous task and of the start
    // are joined.
    const attaches = moved?.attaches?.length
      ? moved.attaches
      : [...(previous?.attaches ?? []), ...(start.attaches ?? [])];
    return userMessage(moved?.content || question || start.question || '', { attaches });
  }
}

async function report(run: RunStream, question?: string): Promise<void> {
  // Taken before the first await, so the report names this task even if the stream has moved on by
  // then.
  const { store, projectId, taskId } = run;
  const asked = taskOf(run)?.messages[0]?.content || question || '';
  await createHistory(run, asked);
  await reportExecutionStatus(store, projectId, taskId, 'running');
}
