import type { BackendRoutes } from '../account.ts';
import type { CommandInbox } from './command-inbox.ts';

const MOST_PENDING = 100;

export function remoteControlRoutes(inbox: CommandInbox): BackendRoutes {
  return {
    'POST /remote-control/commands/inbox': ({ body }) => inbox.receive(body),
    'POST /remote-control/commands/{commandId}/admission': ({ parameters, body }) => {
      inbox.admit(parameters.commandId, body);
      return {};
    },
    'POST /remote-control/commands/{commandId}/result': ({ parameters, body }) => {
      inbox.finish(parameters.commandId, body);
      return {};
    },
    'GET /remote-control/commands/inbox/pending': ({ query }) => {
      const commands = inbox.pending(Math.min(Number(query.limit) || MOST_PENDING, MOST_PENDING));
      return { items: commands.map((payload) => ({ payload })) };
    },
  };
}
