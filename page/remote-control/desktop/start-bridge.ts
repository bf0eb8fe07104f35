/*
 * Puts the parts of the remote control together and starts the bridge. The outbox and the command
 * handler are made once, when the module loads, so each start works with the same kept results and
 * the same memory of handled commands.
 */
import { inTurn } from '#page/foundation/in-turn.ts';
import { getRemoteFollowUpByCommandId } from '#page/run-engine/follow-up-requests.ts';
import { executeCommand } from '../commands/execute-command.ts';
import { retryRevocations } from '../links/active-links.ts';
import { startBridge } from './bridge.ts';
import { CommandHandler } from './command-handler.ts';
import { backendInbox } from './command-inbox.ts';
import { restoreMessages } from './restore-messages.ts';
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
  // Not awaited, so the bridge starts without waiting for it.
  void retryRevocations();
  return startBridge({ token, commands, outbox, inbox: backendInbox, restoreMessages });
}
