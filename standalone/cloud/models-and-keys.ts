/*
 * Answers the requests for a user's model providers, sub-agent providers and config entries, and
 * for the list of models. The first three are kept in tables from ownTable, so a handler reaches
 * nothing but the caller's records. The models come from a plain table that is the same for
 * everyone. Handlers return data or throw Refused, and checks run before anything is stored.
 */
import { createHash } from 'node:crypto';
import type {
  CloudModel,
  CloudRequests,
  ConfigEntry,
  ModelProvider,
  NewConfigEntry,
  RemoteSubAgentProvider,
} from '#api/cloud.ts';
import type { Records } from '#disk/records.ts';
import { Refused, type Routes, requiredText } from '../http/routes.ts';
import { say } from '../texts/index.ts';
import type { Account } from './accounts.ts';
import { ownTable } from './own-table.ts';

/** An entry for the list of models, which says that this service has none. */
const OWN_MODEL: CloudModel = {
  id: 'standalone',
  // A getter, so that the text is looked up at each read and not once when the module loads.
  get display_name() {
    return say('Standalone (no model)');
  },
  model_type: '',
  model_platform: 'standalone',
  provider_family: 'quelix',
  kind: 'chat',
  sort_order: 10,
  is_default: true,
};
/** The page's default models from before it has asked this service. */
const FORMER_DEFAULTS = ['gpt-5.5', 'gpt-5.4'];

/** A user's models and keys. */
export function modelAndKeyRoutes(records: Records): Routes<CloudRequests, Account> {
  const providers = ownTable<ModelProvider>(records, 'providers');
  const configs = ownTable<ConfigEntry>(records, 'configs');
  const subAgents = ownTable<RemoteSubAgentProvider>(records, 'sub_agents');
  const seededModels = records.table<CloudModel>('models');

  // Returns just these three fields, so nothing else from the request is stored. Names are unique
  // per user across all groups: a name used in one group is refused in another.
  function checkConfig(caller: Account, entry: NewConfigEntry, id?: number): NewConfigEntry {
    const name = requiredText(entry, 'config_name');
    // A changed entry may keep its own name, because its id is left out of the comparison. A new
    // entry has no id yet, so any entry with that name is a conflict.
    if (configs.of(caller).some((one) => one.config_name === name && one.id !== id)) {
      throw new Refused(409, say('{name} already exists', { name }));
    }
    const { config_group, config_value } = entry;
    return { config_group, config_name: name, config_value };
  }

  return {
    'GET /api/v1/providers': ({ caller, query }) => ({
      items: providers.of(caller).filter((one) => query.prefer !== 'true' || one.prefer),
    }),
    'POST /api/v1/provider': ({ caller, body }) => {
      requiredText(body, 'provider_name');
      // The first provider of a user becomes the preferred one, and later ones don't. The flag
      // comes after the body, so the request can't set it.
      return providers.add(caller, { ...body, prefer: providers.of(caller).length === 0 });
    },
    'PUT /api/v1/provider/{providerId}': ({ caller, parameters, body }) =>
      providers.change(caller, parameters.providerId, body),
    'DELETE /api/v1/provider/{providerId}': ({ caller, parameters }) =>
      providers.remove(caller, parameters.providerId),
    'POST /api/v1/provider/prefer': ({ caller, body }) => {
      // This comes first because it throws for an id that isn't the caller's, before any other
      // provider has lost its preference.
      providers.change(caller, body.provider_id, { prefer: true });
      for (const { id, prefer } of providers.of(caller)) {
        // Number makes an id that was sent as text comparable: "7" matches the record 7, which
        // keeps its preference.
        if (prefer && id !== Number(body.provider_id))
          providers.change(caller, id, { prefer: false });
      }
      return {};
    },
    'GET /api/v1/cloud-models': ({ request }) => {
      const seeded = seededModels.all();
      // One stored model is enough to replace the built-in entry, so the list has at least one
      // model.
      const models = seeded.length > 0 ? seeded : [OWN_MODEL];
      const [first = OWN_MODEL] = models;
      // The version depends on the content alone: the same models in the same order give the same
      // 16 hex digits, also after a restart.
      const version = createHash('sha256')
        .update(JSON.stringify(models))
        .digest('hex')
        .slice(0, 16);
      // The quotes are part of an ETag's syntax, and the comparison below includes them.
      const headers = { ETag: `"${version}"` };
      if (request.headers.get('if-none-match') === headers.ETag) {
        return new Response(null, { status: 304, headers });
      }
      // Former defaults that aren't offered are reported with the first model as their
      // replacement. With just the built-in entry, gpt-5.5 and gpt-5.4 both lead to standalone; if
      // gpt-5.4 is stored, only gpt-5.5 is retired.
      const list = {
        models,
        retired: FORMER_DEFAULTS.filter((id) => !models.some((model) => model.id === id)).map(
          (id) => ({ id, replaced_by_model_id: first.id }),
        ),
        default_model_id: models.find((model) => model.is_default)?.id ?? first.id,
        version,
      };
      return Response.json(list, { headers });
    },
    'GET /api/v1/remote-sub-agent-providers': ({ caller, query }) => ({
      items: subAgents
        .of(caller)
        .filter((one) => !query.provider_name || one.provider_name === query.provider_name)
        .filter((one) => query.enabled === undefined || String(one.enabled) === query.enabled),
    }),
    'POST /api/v1/remote-sub-agent-providers': ({ caller, body }) => {
      // Called for its check alone; the body is stored as it was sent.
      requiredText(body, 'provider_name');
      return subAgents.add(caller, body);
    },
    'PUT /api/v1/remote-sub-agent-providers/{providerId}': ({ caller, parameters, body }) =>
      subAgents.change(caller, parameters.providerId, body),
    'DELETE /api/v1/remote-sub-agent-providers/{providerId}': ({ caller, parameters }) =>
      subAgents.remove(caller, parameters.providerId),

    'GET /api/v1/configs': ({ caller, query }) =>
      configs
        .of(caller)
        .filter((one) => !query.config_group || one.config_group === query.config_group),
    'POST /api/v1/configs': ({ caller, body }) => configs.add(caller, checkConfig(caller, body)),
    'PUT /api/v1/configs/{configId}': ({ caller, parameters, body }) =>
      configs.change(
        caller,
        parameters.configId,
        checkConfig(caller, body, Number(parameters.configId)),
      ),
    'DELETE /api/v1/configs/{configId}': ({ caller, parameters }) =>
      configs.remove(caller, parameters.configId),

    /** Which integrations the agent backend supports with the user's own keys. */
    'GET /api/v1/config/info': () => ({
      'EXA Search': { env_vars: ['EXA_API_KEY'], toolkit: 'exa_toolkit' },
      Lark: { env_vars: ['LARK_APP_ID', 'LARK_APP_SECRET'], toolkit: 'lark_toolkit' },
    }),
    'POST /api/v1/oauth/{provider}/token': ({ parameters }) => {
      throw new Refused(
        404,
        say('This cloud service has no sign-in for {name}', { name: parameters.provider }),
      );
    },
  };
}
