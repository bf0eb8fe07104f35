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
  { broker, subscriptionApiUrl: api_url }: SubscriptionAccess,
): Model | null {
  if (!broker || !api_url) return null;

  async function findToken(): Promise<string> {
    const response = await fetch(`${broker?.url}/subscription-token`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${broker?.capability}` },
      body: JSON.stringify({ email: request.email }),
    });
    if (response.ok) return (await response.json()).access_token;
    throw new ModelFailed(say('You are not signed in with your subscription any more.'), {
      advice: say('Sign in again in Settings > Models.'),
    });
  }
  return {
    name: request.model_type,
    service: api_url,
    async ask(question) {
      // Tokens expire during long tasks.
      const api_key = await findToken();
      const model = await connectModel({ ...request, api_key, api_url });
      if (!model)
        throw new ModelFailed(
          say('"{address}" is not the address of a service.', { address: api_url }),
        );
      return model.ask(question);
    },
  };
}
