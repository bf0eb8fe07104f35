import type { BackendRequests } from './backend.ts';
import type { CloudRequests } from './cloud.ts';

/**
 * Says of a service's requests whether the page sends them again when the connection is lost before the answer.
 * That does no harm if a second one changes nothing, as with PUT, PATCH and DELETE unless they are listed here.
 * Each POST speaks for itself. One that only reads is `false` as well, like every GET: whoever waits for it
 * learns at once that the service is away.
 */
type Repetition<Table> = Record<Extract<keyof Table, `POST ${string}`>, boolean> &
  Partial<Record<Extract<keyof Table, `${'PUT' | 'PATCH' | 'DELETE'} ${string}`>, false>>;

export const BACKEND_REPETITION: Repetition<BackendRequests> = {
  // A lost stream is opened again by whoever reads it.
  'POST /chat': false,
  'POST /chat/{projectId}': true,
  'POST /chat/{projectId}/human-reply': true,
  // These are meant for the task at work. A second one might reach the next.
  'DELETE /chat/{projectId}': false,
  'POST /chat/{projectId}/skip-task': false,
  'PUT /task/{projectId}/take-control': false,
  'PUT /chat/{projectId}': false,
  'POST /chat/{projectId}/add-task': false,
  'POST /task/{projectId}/start': true,
  'POST /task/{projectId}/add-agent': false,
  'POST /runs/interrupt': true,
  'POST /runs/{runId}/resume': true,
  'POST /runs/{runId}/cancel': true,
  'POST /runs/{runId}/interactions/{interactionId}/decisions': true,
  'POST /projects/{projectId}/follow-ups': true,
  'POST /projects/{projectId}/follow-ups/{requestId}/send-now': true,

  'POST /files': true,
  'POST /files/missing': false,
  'POST /workspace/bind': true,
  'POST /workspace/scratch': true,
  'POST /workspace/reconcile': true,
  // The page asks for it again once the backend is back.
  'DELETE /workspace/{spaceId}': false,
  'POST /spaces/{spaceId}/git/bootstrap': true,
  'POST /spaces/{spaceId}/git/save-point': true,
  'POST /spaces/{spaceId}/git/operations:preview': false,
  'POST /spaces/{spaceId}/git/operations': true,

  'POST /model/validate': false,
  'POST /remote-sub-agent/validate': false,
  'POST /mcp/install': true,
  'POST /install/tool/{tool}': false,
  'POST /linkedin/save-token': true,
  'POST /browser/cdp/launch': false,
  'POST /browser/cdp/connect': false,
  'POST /browser/login': false,
  'POST /skills/{folder}': true,
  'POST /skills/import': false,
  'POST /skills/config/init': true,

  'POST /memory/entries': true,
  'POST /memory/entries/{memoryId}/restore': true,
  'POST /memory/entries/{memoryId}/confirm': true,
  'POST /memory/entries/{memoryId}/pin': true,
  'POST /memory/scopes/summaries': false,
  'POST /memory/scopes/{type}/{id}/consolidate': true,
  'POST /memory/reconciliation/{reconciliationId}/resolve': false,
  // These name the version that they change, which the first one has replaced.
  'POST /workspace-bundles/install-proposals/{proposalId}/decision': false,
  'POST /workspace-bundles/install-proposals/{proposalId}/connector-bindings': false,
  'POST /workspace-bundles/install-proposals/{proposalId}/local-path-bindings': false,
  'POST /workspace-bundles/install-proposals/{proposalId}/script-approvals': false,

  'POST /workspace-bundles/install-proposals': true,
  'POST /workspace-bundles/install-proposals/{proposalId}/materialize': true,
  'POST /workspace-bundles/agent-plugins:inspect': false,
  'POST /workspace-bundles/agent-plugins:convert': true,
  'POST /spaces/{spaceId}/workspace-configuration/asset-preflight': false,
  'POST /spaces/{spaceId}/workspace-configuration/prepared-assets:preflight': false,
  'POST /spaces/{spaceId}/workspace-configuration/prepared-assets:upload': false,
  'POST /spaces/{spaceId}/workspace-configuration/published': true,

  'POST /remote-control/commands/inbox': true,
  // Only the first page to ask may carry the command out.
  'POST /remote-control/commands/{commandId}/admission': false,
  'POST /remote-control/commands/{commandId}/result': true,
};

export const CLOUD_REPETITION: Repetition<CloudRequests> = {
  'POST /api/v1/user/sign-in': false,
  'POST /api/v1/user/sign-up': false,
  'POST /api/v1/user/sign-in/provider': false,

  'POST /api/v1/spaces': true,
  'POST /api/v1/spaces/legacy': true,
  'POST /api/v1/spaces/{spaceId}/projects': true,
  'POST /api/v1/spaces/{spaceId}/projects/{projectId}/refresh': false,
  'POST /api/v1/spaces/{spaceId}/projects/{projectId}/apply': false,
  'POST /api/v1/spaces/{spaceId}/projects/{projectId}/discard': false,

  'POST /api/v1/chat/history': true,
  'POST /api/v1/chat/steps': true,
  'POST /api/v1/chat/share': true,
  'POST /api/v1/chat/snapshots': false,
  'POST /api/v1/chat/files/upload': true,
  'POST /api/chat/logs': false,

  // The cloud numbers these itself, so a second one would be another.
  'POST /api/v1/provider': false,
  'POST /api/v1/remote-sub-agent-providers': false,
  'POST /api/v1/configs': false,
  'POST /api/v1/mcp/import/local': false,
  'POST /api/v1/mcp/import/remote': false,
  'POST /api/v1/trigger/': false,

  'POST /api/v1/provider/prefer': true,
  // The code is valid once.
  'POST /api/v1/oauth/{provider}/token': false,
  'POST /api/v1/connectors/oauth/authorizations': true,
  'POST /api/v1/trigger/{triggerId}/activate': true,
  'POST /api/v1/trigger/{triggerId}/deactivate': true,
  // Nobody has the secret of a link whose answer was lost, and it ends by itself.
  'POST /api/v1/remote-control/sessions': true,
  // Each one adds to the time that is left.
  'POST /api/v1/remote-control/sessions/{sessionId}/extend': false,
  'POST /api/v1/remote-control/sessions/{sessionId}/commands': true,

  'POST /api/v1/workspace-bundles': true,
  'PATCH /api/v1/workspace-bundles/{bundleId}': false,
  'POST /api/v1/workspace-bundles/{bundleId}/revisions:validate': true,
  'POST /api/v1/workspace-bundles/{bundleId}/revisions/{revisionId}/assets': false,
  'POST /api/v1/workspace-bundles/{bundleId}/revisions:publish': true,
};
