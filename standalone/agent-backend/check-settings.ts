import type { BackendRoutes } from './account.ts';
import { tryModel } from './work/model/try-model.ts';
import { tryRemoteAgent } from './work/tools/services/remote-agent.ts';

/** These test what the user has entered in the settings before it is saved. */
export const checkRoutes: BackendRoutes = {
  'POST /model/validate': ({ body, request }) => tryModel(body, request.signal),
  'POST /remote-sub-agent/validate': ({ body, request }) =>
    tryRemoteAgent(body, request.signal).then(
      () => ({ is_valid: true, message: `${body.agent_name} is ready.` }),
      (error: Error) => ({ is_valid: false, message: error.message }),
    ),
};
