/*
 * Reads, checks, stores and removes the settings of the one remote agent. They are kept in the
 * cloud, while the check of whether the agent accepts them goes through the local backend. Forms
 * become request bodies on the way out and are rebuilt from entries on the way in. Nothing here
 * ties the steps together: a caller runs `findFault` and `validateRemoteSubAgent` itself before it
 * stores.
 */
import type { RemoteSubAgentProvider } from '#api/cloud.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { cloudDelete, cloudGet, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { beginSaving, createOrUpdate } from '#page/foundation/requests/saving.ts';
import {
  ignoreGone,
  listOf,
  reasonOf,
  requireAccepted,
} from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import {
  REMOTE_SUB_AGENT_PROVIDER,
  type RemoteSubAgentForm,
  toRemoteSubAgentProviderBody,
  toRemoteSubAgentSettings,
} from '#page/run-engine/models/index.ts';

/**
 * Storing and removing use this same name, so that they take turns with each other.
 */
const TURN = 'quelix:remote-sub-agent';

export async function loadRemoteSubAgent(): Promise<RemoteSubAgentForm> {
  const query = { provider_name: REMOTE_SUB_AGENT_PROVIDER };
  const answer = await cloudGet('/api/v1/remote-sub-agent-providers', query);
  // Only the first entry counts. If there is none, undefined is passed on, and callers recognise
  // the resulting form by its missing `provider_id`.
  return toRemoteSubAgentSettings(listOf<RemoteSubAgentProvider>(answer)[0]);
}

/** What keeps the form from reaching the remote agent, as the text that says so. */
export function findFault(form: RemoteSubAgentForm) {
  const { apiKey, baseUrl, agentName, maxWallTimeSeconds, pollIntervalSeconds } = form;
  // Blanks count as missing. This test comes first, so a form with an empty key and '-5' seconds
  // reports the required fields.
  if (![apiKey, baseUrl, agentName].every((text) => text.trim())) {
    return 'setting.remote-sub-agent-required-fields';
  }
  const areDurations = [maxWallTimeSeconds, pollIntervalSeconds].every(isDuration);
  return areDurations ? null : 'setting.remote-sub-agent-wrong-seconds';
}

export function isDuration(seconds: string): boolean {
  // `Number('')` is 0 and `Number('abc')` is NaN, so both are refused, as are '-5' and 'Infinity'.
  // Fractions such as '0.5' pass.
  return Number.isFinite(Number(seconds)) && Number(seconds) > 0;
}

/** Throws with the reason unless the remote agent accepts tasks. Returns its description. */
export async function validateRemoteSubAgent(form: RemoteSubAgentForm): Promise<string> {
  const { is_valid, message } = await localPost('/remote-sub-agent/validate', {
    provider: form.provider,
    api_key: form.apiKey.trim(),
    base_url: form.baseUrl.trim(),
    agent_name: form.agentName.trim(),
  }).catch((error) => {
    throw new Error(reasonOf(error, translate('setting.backend-unreachable')));
  });
  // An answer without `is_valid` is refused too, as only true itself will do. An empty message
  // gives way to the general text.
  if (is_valid !== true) throw new Error(message || translate('setting.validate-failed'));
  return message;
}

/** Stores the form, and returns it as stored. */
export function storeRemoteSubAgent(
  form: RemoteSubAgentForm,
  send = beginSaving(),
): Promise<RemoteSubAgentForm> {
  const body = toRemoteSubAgentProviderBody(form);
  const refused = translate('setting.failed-to-save-configuration');
  return inTurn(TURN, async () => {
    // `find` looks up the id anew within the turn and ignores the one in the form, which may be
    // out of date.
    const id = await createOrUpdate(send, {
      // Another tab may have saved or removed it.
      find: async () => (await loadRemoteSubAgent()).provider_id,
      create: async () =>
        requireAccepted(await cloudPost('/api/v1/remote-sub-agent-providers', body), refused).id,
      async update(providerId) {
        const path = at('/api/v1/remote-sub-agent-providers/{providerId}', { providerId });
        requireAccepted(await cloudPut(path, body), refused);
        return providerId;
      },
    });
    // Built from the body that was sent plus the id, without another request.
    return toRemoteSubAgentSettings({ ...body, id });
  });
}

export async function removeRemoteSubAgent(providerId: number): Promise<void> {
  const path = at('/api/v1/remote-sub-agent-providers/{providerId}', { providerId });
  const send = beginSaving();
  await inTurn(TURN, () => send(() => cloudDelete(path).then(requireAccepted).catch(ignoreGone)));
}
