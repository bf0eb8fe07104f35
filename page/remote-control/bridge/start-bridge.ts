import { inTurn } from '#page/run-engine/chat/stream/in-turn.ts';
import {
  getRemoteFollowUpByCommandId,
  listPendingFollowUps,
} from '#page/run-engine/follow-ups/follow-ups.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { executeCommand } from '../commands/execute-command.ts';
import { ensureRemoteProject } from '../commands/remote-project.ts';
// At the user's sign-out it takes back the links to this desktop.
import '../dispatch/active-links.ts';
import { startBridge } from './bridge.ts';
import { CommandHandler } from './command-handler.ts';
import { backendInbox } from './command-inbox.ts';
import { ResultOutbox } from './result-outbox.ts';

const outbox = new ResultOutbox(backendInbox);
/** Outlives the connections, because the cloud repeats commands that weren't answered. */
const commands = new CommandHandler({
  inbox: backendInbox,
  outbox,
  inTurn,
  execute: executeCommand,
  findMessage: getRemoteFollowUpByCommandId,
});

/** Returns a function that stops it. */
export function startRemoteControl(token: string): () => void {
  return startBridge({ token, commands, outbox, inbox: backendInbox, restoreMessages });
}

/** Their session may have been begun by another device, so that no list has it yet. */
async function restoreMessages(): Promise<void> {
  const waiting = await listPendingFollowUps('remote_control');
  for (const { source_command_id: id, project_id } of waiting) {
    if (!id) continue;
    ensureRemoteProject({ id, type: 'user_message', target_project_id: project_id });
    await getProjectStore().reconcileQueuedMessages(project_id);
  }
}
