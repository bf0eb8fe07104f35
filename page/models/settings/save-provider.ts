/*
 * Tries a model through the local backend, and writes or deletes provider records in the cloud.
 * Storing and removing pass the same key for a provider to inTurn, and both reload the records
 * afterwards. Trying a model stores nothing, so the caller has to validate before it stores.
 */
import type { ModelTrial } from '#api/backend.ts';
import type { ModelProvider, NewModelProvider } from '#api/cloud.ts';
import { isRecord } from '#api/json.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { asRecord } from '#page/foundation/json-value.ts';
import { cloudDelete, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { beginSaving, createOrUpdate, type Send } from '#page/foundation/requests/saving.ts';
import {
  ignoreGone,
  RequestError,
  reasonOf,
  requireAccepted,
} from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import {
  findProvider,
  reloadModelProviders,
  reloadProvidersInOtherTabs,
} from '../provider-records.ts';

/** Lets the agents' service ask the model. Returns why it can't be used, or null if it can. */
export async function validateModel(
  trial: ModelTrial,
  signal: AbortSignal,
): Promise<string | null> {
  try {
    const result = await localPost('/model/validate', trial, undefined, { signal });
    // Both flags are needed: a model that answers but can't call tools is refused too.
    if (result.is_valid && result.is_tool_calls) return null;
    return findReason(result) ?? translate('setting.validate-failed');
  } catch (error) {
    // A cancelled trial must leave as signal.reason, not as a text. The caller compares the caught
    // error with that reason to tell a cancellation from a failure.
    signal.throwIfAborted();
    if (!(error instanceof RequestError)) return translate('setting.backend-unreachable');
    return findReason(error.response) ?? reasonOf(error, translate('setting.validate-failed'));
  }
}

/** Services report the reason in different places. */
function findReason(answer: unknown): string | undefined {
  const body = asRecord(isRecord(answer) && 'data' in answer ? answer.data : answer);
  const detail = asRecord(body.detail);
  // The order decides which message wins: with detail.message "A" and error.message "B" the result
  // is "A". Empty messages are passed over.
  const reason = [body, detail, asRecord(detail.error), asRecord(body.error)]
    .map(({ message }) => message)
    .find((message) => message);
  if (!reason) return undefined;
  return typeof reason === 'string' ? reason : JSON.stringify(reason);
}

/** Creates or updates the provider's record. Returns the stored record. */
export async function storeProvider(body: NewModelProvider, send: Send): Promise<ModelProvider> {
  const refused = translate('setting.failed-to-save-configuration');
  // Reloads on each call, so the choice between creating and updating rests on the current records
  // rather than on an earlier list.
  const find = async () => findProvider(await reloadModelProviders(), body.provider_name);
  await inTurn(turnOf(body), () =>
    createOrUpdate(send, {
      find,
      create: async () => requireAccepted(await cloudPost('/api/v1/provider', body), refused),
      update: async ({ id: providerId }) => {
        const path = at('/api/v1/provider/{providerId}', { providerId });
        return requireAccepted(await cloudPut(path, body), refused);
      },
    }),
  );
  // The answers to the writes aren't used as the record; it is read back, and a record that can't
  // be found counts as a failed save.
  const stored = await send(find);
  if (!stored) throw new Error(refused);
  return stored;
}

export async function removeProvider(provider: ModelProvider): Promise<void> {
  const send = beginSaving();
  const path = at('/api/v1/provider/{providerId}', { providerId: provider.id });
  await inTurn(turnOf(provider), () =>
    send(() => cloudDelete(path).then(requireAccepted).catch(ignoreGone)),
  );
  // Runs only after the deletion went through. If it fails, the error reaches the caller and
  // nothing is reloaded.
  reloadProvidersInOtherTabs();
  await reloadModelProviders();
}

function turnOf({ provider_name }: NewModelProvider): string {
  return `quelix:provider:${provider_name}`;
}
