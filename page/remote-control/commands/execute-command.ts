/*
 * Carries out commands that another device sends to this desktop and turns the outcome into a
 * result or an error for it. A command is dispatched by its type: messages, decisions and Space
 * commands have their own paths, and the remaining types steer a chat whose stream must be open.
 * Two layers wrap the work: the inner one reports a lost answer as a timeout, and the outer one
 * limits the total time and translates refused authentication. Malformed messages and decisions
 * are rejected before a request is sent.
 */
import type { RemoteCommand } from '#api/remote-control.ts';
import {
  localDelete,
  localGet,
  localPost,
  localPut,
} from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isLostConnection } from '#page/foundation/requests/repeat-lost-request.ts';
import {
  type Decision,
  forceStop,
  removeQueuedMessage,
  replyFromDevice,
  sendFromDevice,
  skipTask,
  submitInteractionDecision,
  takeOverQueue,
} from '#page/run-engine/control/index.ts';
import { localAttachment } from '#page/run-engine/projects/index.ts';
import { CommandError } from './command-error.ts';
import {
  commandProjectId,
  ensureRemoteProject,
  storeRecords,
  switchProjectView,
  textOf,
} from './remote-project.ts';
import { executeSpaceCommand } from './space-commands.ts';

type Result = Record<string, unknown> | undefined;

/**
 * Ten seconds for the whole command, including all of its requests.
 */
const LIMIT_MS = 10_000;

/** Carries out another device's command on this desktop. */
export async function executeCommand(command: RemoteCommand): Promise<Result> {
  try {
    // The `await` is needed here, as a promise returned without it would reject outside of this
    // `try`.
    return await inTime(execute(command));
  } catch (error) {
    const { status } = error as { status?: unknown };
    if (status === 401 || status === 403) {
      throw new CommandError('BRIDGE_AUTH', 'Remote control authentication expired');
    }
    // Errors without such a status, among them each `CommandError` made here, keep their code and
    // message.
    throw error;
  }
}

async function execute(command: RemoteCommand): Promise<Result> {
  const { type } = command;
  switch (type) {
    case 'user_message':
      return sendMessage(command);
    case 'interaction_decision':
      return decide(command);
    case 'switch_project_view':
      return void switchProjectView(command);
    case 'space_project_upsert':
      return void storeRecords(command);
    default:
      // Comes after the case for `space_project_upsert`, which has the same prefix but is handled
      // above.
      if (type.startsWith('space_')) return executeSpaceCommand(command);
      return steerChat(command);
  }
}

/**
 * Hands the message to the same queue as those written on the desktop, and tells whether it has to
 * wait there.
 */
async function sendMessage(command: RemoteCommand): Promise<Result> {
  const { id, payload = {}, next_task_id } = command;
  if (!commandProjectId(command)) {
    throw new Error('Remote user_message requires a target Project');
  }
  // `content` wins over `question`; with neither, the text is empty and the message needs an
  // attachment.
  const text = textOf(payload.content) ?? textOf(payload.question) ?? '';
  const paths = Array.isArray(payload.attachments) ? payload.attachments.map(String) : [];
  // Checked before the Project is ensured, so an empty message leaves no trace. Blank text passes
  // if there is an attachment.
  if (!text.trim() && paths.length === 0) throw new Error('Remote user_message is empty');
  const projectId = ensureRemoteProject(command);
  // `||` also replaces an empty id with the command's.
  const requestId = next_task_id || id;
  const message = {
    projectId,
    text,
    attaches: paths.map(localAttachment),
    reviewHandoffIds: [],
    target: textOf(payload.target),
  };
  // The two ids have different roles: one names the follow-up request, the other the command it
  // came from, by which a repeated command can be matched to its message.
  const outcome = await unlessLost(() => sendFromDevice(message, { requestId, commandId: id }));
  return { follow_up_request_id: requestId, queued: outcome === 'queued' };
}

async function decide({ id, user_id, payload = {} }: RemoteCommand): Promise<Result> {
  const [run_id, interaction_id] = [textOf(payload.run_id), textOf(payload.interaction_id)];
  if (!run_id || !interaction_id) {
    throw new Error('interaction_decision requires run_id and interaction_id');
  }
  const decision = (payload.decision ?? {}) as Decision;
  // Precedes the request, so that a wider approval never reaches the backend from here.
  if (!isForThisTask(decision)) throw new Error('Command was rejected');
  const interaction = {
    run_id,
    interaction_id,
    interaction_type: 'approval',
    version: Number(payload.expected_version) || 0,
    action_digest: textOf(payload.action_digest),
  };
  await unlessLost(() =>
    submitInteractionDecision(interaction, {
      decisionRequestId: textOf(payload.decision_request_id) ?? id,
      decision,
      actorId: String(user_id ?? ''),
      source: 'remote_control',
    }),
  );
  return undefined;
}

/** Whoever has a link allows nothing that would still hold after it was revoked. */
function isForThisTask(decision: Decision): boolean {
  // A decision without a scope is treated as `once` and passes.
  const { scope = 'once' } = decision as { scope?: string };
  return scope === 'once' || scope === 'run';
}

/** Commands for a chat whose stream is open. */
async function steerChat(command: RemoteCommand): Promise<Result> {
  const { id, type, payload = {} } = command;
  const projectId = commandProjectId(command);
  // Asked for each command, since the stream may have ended in the meantime. An unknown type is
  // also refused as offline if there is no lock.
  const { has_lock } = await localGet(at('/chat/{projectId}/status', { projectId }));
  if (!has_lock) {
    throw new CommandError('BRIDGE_LOCAL_TASK_OFFLINE', 'Desktop chat view is offline');
  }
  const text = textOf(payload.content) ?? '';
  const taskId = textOf(payload.task_id);
  // The branches return different things, which are dropped; the caller learns of success by the
  // absence of an error.
  await unlessLost<unknown>(async () => {
    switch (type) {
      case 'human_reply':
        return replyFromDevice(projectId, {
          agent: textOf(payload.agent) ?? '',
          text: textOf(payload.reply) ?? text,
          interactionId: textOf(payload.interaction_id),
          requestId: id,
        });
      case 'skip_task':
        return skipTask(projectId);
      case 'stop':
        return forceStop(projectId);
      case 'add_task':
        // The backend comes first: if it refuses the task, the queue on the desktop isn't touched.
        await localPost(at('/chat/{projectId}/add-task', { projectId }), {
          content: text,
          project_id: projectId,
          task_id: taskId,
          additional_info: payload.additional_info,
          insert_position: payload.insert_position as number | undefined,
        });
        return takeOverQueue(ensureRemoteProject(command));
      case 'remove_task':
        if (!taskId) throw new Error('remove_task requires task_id');
        // The message leaves the local queue after the backend has removed the task, so a failure
        // keeps both in step.
        await localDelete(at('/chat/{projectId}/remove-task/{taskId}', { projectId, taskId }));
        return removeQueuedMessage(projectId, taskId);
      case 'supplement':
        await localPut(at('/chat/{projectId}', { projectId }), {
          question: textOf(payload.question) ?? text,
          task_id: taskId ?? '',
          attaches: (payload.attachments ?? []) as string[],
          target: textOf(payload.target),
        });
        return takeOverQueue(ensureRemoteProject(command));
      default:
        throw new Error(`Unsupported remote command: ${type}`);
    }
  });
  return undefined;
}

/** A request whose answer is lost may have been carried out. */
async function unlessLost<Value>(act: () => Promise<Value>): Promise<Value> {
  try {
    return await act();
  } catch (error) {
    // The lost connection may be the error itself or the cause that another error wraps.
    const isLost = [error, (error as Error).cause].some(isLostConnection);
    throw isLost ? timedOut() : error;
  }
}

/**
 * Passes on whichever comes first, the result of the work or the timeout. The work isn't
 * cancelled: it may still finish later, and then its result is ignored because the promise is
 * already settled.
 */
function inTime<Value>(work: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(timedOut()), LIMIT_MS);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/**
 * Shared by the time limit and lost answers, because in both cases the other device can't know
 * whether the command took effect.
 */
function timedOut(): CommandError {
  return new CommandError('BRIDGE_TIMEOUT', 'Remote command timed out');
}
