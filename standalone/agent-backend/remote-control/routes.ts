import type { BackendRequests } from '#api/backend.ts';
import type { Routes } from '../../http/routes.ts';
import type { CommandInbox } from './command-inbox.ts';
import type { JournalFeed } from './journal-feed.ts';

const MOST_PENDING = 100;

export function remoteControlRoutes(
  inbox: CommandInbox,
  feed: Pick<JournalFeed, 'open'>,
): Routes<BackendRequests, null> {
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
    'GET /remote-control/commands/inbox/pending': ({ query, request }) => {
      // Pages ask for this whenever they have registered with their cloud.
      feed.open(request.headers.get('authorization'));
      const commands = inbox.pending(Math.min(Number(query.limit) || MOST_PENDING, MOST_PENDING));
      return { items: commands.map((payload) => ({ payload })) };
    },
  };
}
