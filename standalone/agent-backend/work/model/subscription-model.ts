import type { ChatRunRequest } from '#api/backend.ts';
import { say } from '../../../texts/index.ts';
import { ModelFailed } from './failures.ts';
import { connectModel, type Model } from './model.ts';

/** Null if the host doesn't offer any. */
export interface SubscriptionAccess {
  broker: { url: string; capability: string } | null;
  subscriptionApiUrl: string | null;
}

/** Returns a model that the user's subscription includes, or null if there is none. */
export function subscriptionModel(
  request: ChatRunRequest,
  { broker, subscriptionApiUrl: service }: SubscriptionAccess,
): Model | null {
  if (!broker || !service) return null;

  async function findToken(): Promise<string> {
    const response = await fetch(`${broker?.url}/subscription-token`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${broker?.capability}` },
      body: JSON.stringify({ email: request.email }),
    });
    const { access_token, error: reason } = await response.json();
    if (response.ok) return access_token;
    if (response.status === 404) {
      throw new ModelFailed(say('You are not signed in with your subscription any more.'), {
        advice: say('Sign in again in Settings > Models.'),
      });
    }
    // The host needs the internet to renew the token.
    throw new ModelFailed(say('{model} failed: {reason}', { model: request.model_type, reason }), {
      repeat: 'a few times',
    });
  }

  let connected: { api_key: string; model: Promise<Model | null> } | undefined;
  return {
    name: request.model_type,
    service,
    async ask(question) {
      // Tokens expire during long tasks.
      const api_key = await findToken();
      if (connected?.api_key !== api_key) {
        connected = { api_key, model: connectModel({ ...request, api_key, api_url: service }) };
      }
      const model = await connected.model;
      if (!model)
        throw new ModelFailed(
          say('"{address}" is not the address of a service.', { address: service }),
        );
      return model.ask(question);
    },
  };
}
