import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Context } from 'hono';
import type { CloudRequests } from '#api/cloud.ts';
import { Records } from '#disk/records.ts';
import { removeDrafts } from '#disk/whole-file.ts';
import { lockFolder } from '#loopback/folder-lock.ts';
import { addRoutes, Refused } from '../http/routes.ts';
import { createService, endServer, listen, takeConnections } from '../http/service.ts';
import { say } from '../texts/index.ts';
import { ASSETS_PATH, LINKS_PATH, refuseOtherUsers } from './access.ts';
import { type Account, Accounts, accountRoutes, signInRoutes } from './accounts.ts';
import { createAutomations } from './automations/automations.ts';
import { bundleRoutes } from './bundles.ts';
import { addConsentPages } from './connectors/consent-page.ts';
import { CONSENT_PATH, Gateway, gatewayRoutes } from './connectors/gateway.ts';
import { answerAgents } from './connectors/mcp.ts';
import { ownServerRoutes } from './connectors/own-servers.ts';
import { CloudFiles, fileRoutes } from './files.ts';
import { createHistories, sharedRoutes } from './histories.ts';
import { modelAndKeyRoutes } from './models-and-keys.ts';
import { createRemoteControl } from './remote-control/remote-control.ts';
import { addRemotePage } from './remote-control/remote-page.ts';
import { RunSteps } from './run-steps.ts';
import { type Frame, openSockets } from './sockets.ts';
import { spaceRoutes } from './spaces.ts';

type SocketName = 'execution' | 'remote-control';

interface CloudOptions {
  folder: string;
  /** Null if the process that started this one passes on its connections. */
  port: number | null;
  /** Where other programs on this computer reach it, if not at the address of the request. */
  address?: string | null;
  /** The folder of the built page, for devices that follow a link. Without it, links don't work. */
  pageFolder?: string;
  /** The origins of the pages that may use the service. */
  origins: string[];
  /** Adds the control requests for tests. */
  controlled: boolean;
}

/**
 * Starts a small cloud service for one computer, with accounts, Spaces, their history and
 * automations.
 */
export async function startCloud({ port, ...options }: CloudOptions) {
  const unlock = await lockFolder(options.folder, options.origins[0]);
  const cloud = createCloud(options, (name, message) => sockets.push(name, message));
  const { server, port: openPort } =
    port === null ? { server: takeConnections(cloud.app), port } : await listen(cloud.app, port);
  const sockets = openSockets(server, options.origins, cloud.sockets);
  return {
    port: openPort,
    close() {
      endServer(server);
      sockets.close();
      cloud.close();
      unlock();
    },
  };
}

/**
 * Creates the service without listening for connections. `push` sends a message to all sockets with
 * a name.
 */
export function createCloud(
  { folder, address = null, pageFolder, origins, controlled }: Omit<CloudOptions, 'port'>,
  push: (name: SocketName, message: object) => void,
) {
  // Without their account or Space, nobody could reach all that is stored for them.
  const records = new Records(join(folder, 'records'), ['keys', 'users', 'spaces', 'projects']);
  for (const part of ['files', 'steps', 'bundles']) removeDrafts(join(folder, part));
  const keys = records.table<string>('keys');
  const signingKey = keys.get('signing') ?? keys.put('signing', randomBytes(32).toString('hex'));
  const accounts = new Accounts(records, signingKey);
  const steps = new RunSteps(records, join(folder, 'steps'));
  const files = new CloudFiles(records, join(folder, 'files'), signingKey);
  const histories = createHistories(records, steps, files, () => remoteControl.workDeleted());
  const gateway = new Gateway(records);
  const automations = createAutomations(records, subscriberOf);
  const remoteControl = createRemoteControl(records, { findAccount: subscriberOf, address });

  const app = createService({
    origins,
    ownPages: [CONSENT_PATH, LINKS_PATH, ASSETS_PATH],
    control: controlled
      ? {
          reset(seed) {
            records.reset(seed as Parameters<Records['reset']>[0]);
            keys.put('signing', signingKey);
            automations.restart();
            remoteControl.restart();
          },
          more: {
            push: ({ socket, message }: { socket: SocketName; message: object }) =>
              push(socket, message),
          },
        }
      : null,
  });
  app.use(refuseOtherUsers);
  app.get('/health', (context) => context.json({ status: 'ok' }));
  app.get('/files/:id/:signature', ({ req }) =>
    files.answer(req.raw, req.param('id'), req.param('signature')),
  );
  addConsentPages(app, gateway);
  automations.addWebhooks(app);
  if (pageFolder) addRemotePage(app, pageFolder);
  remoteControl.addLinkRoutes(app);
  app.all('/api/v1/connectors/mcp', (context) =>
    answerAgents(gateway, signedIn(context), context.req.raw),
  );
  addRoutes<CloudRequests, null>(app, () => null, {
    ...signInRoutes(accounts),
    ...sharedRoutes(records, steps),
  });
  addRoutes<CloudRequests, Account>(app, signedIn, {
    ...accountRoutes(accounts),
    ...spaceRoutes(records, {
      in: (caller, spaceId) => [
        ...histories.sessionsIn(caller, spaceId),
        ...automations.sessionsIn(caller, spaceId),
      ],
      forget(caller, projectId) {
        automations.forgetSession(caller, projectId);
        return histories.forgetSession(caller, projectId);
      },
      endAutomations: automations.forgetSession,
      onDeleted: remoteControl.workDeleted,
    }),
    ...histories.routes,
    ...fileRoutes(records, files),
    ...modelAndKeyRoutes(records),
    ...gatewayRoutes(gateway),
    ...ownServerRoutes(records),
    ...automations.routes,
    ...bundleRoutes(records, join(folder, 'bundles')),
    ...remoteControl.routes,
  });

  function signedIn(context: Context): Account {
    const token = context.req.header('authorization')?.replace(/^Bearer /, '');
    const account = token && accounts.findByToken(token);
    if (!account) throw new Refused(401, say('Sign in first'));
    return account;
  }

  /** Browsers can't send headers for sockets, so the first frame identifies the page's user. */
  function subscriberOf({ auth_token }: Frame): Account | null {
    return accounts.findByToken(String(auth_token ?? '').replace(/^Bearer /, ''));
  }

  const sockets = { execution: automations.socket, ...remoteControl.sockets };
  return {
    app,
    sockets,
    close() {
      automations.close();
      remoteControl.close();
      records.close();
    },
  };
}
