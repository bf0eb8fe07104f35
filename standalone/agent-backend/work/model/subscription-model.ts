import type { ChatRunRequest } from '#api/backend.ts';
import { say } from '../../../texts/index.ts';
import { type Answer, connectModel, type Model, type Question } from './model.ts';
import { ModelFailed } from './model-failed.ts';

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

  /** `refused` is a token that the service no longer accepts. */
  async function findToken(refused?: string): Promise<string> {
    const response = await fetch(`${broker?.url}/subscription-token`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${broker?.capability}` },
      body: JSON.stringify({ email: request.email, refused_token: refused }),
    });
    const { access_token, error: reason } = await response.json();
    if (response.ok) return access_token;
    if (response.status === 404) throw signInEnded();
    // The host needs the internet to renew the token.
    throw new ModelFailed(say('{model} failed: {reason}', { model: request.model_type, reason }), {
      repeat: 'a few times',
    });
  }

  let connected: { api_key: string; model: Promise<Model | null> } | undefined;
  async function askWith(api_key: string, question: Question): Promise<Answer> {
    if (connected?.api_key !== api_key) {
      const config = { ...request, api_key, api_url: service ?? '' };
      connected = { api_key, model: connectModel(config, { usesResponses: true }) };
    }
    const model = await connected.model;
    if (!model)
      throw new ModelFailed(
        say('"{address}" is not the address of a service.', { address: service ?? '' }),
      );
    return model.ask(question);
  }

  return {
    name: request.model_type,
    service,
    id: `${request.model_type} ${service}`,
    async ask(question) {
      // Tokens expire during long tasks.
      const token = await findToken();
      return askWith(token, question)
        .catch(async (error) => {
          if (refusalIn(error)?.status !== 401) throw error;
          // The token was revoked before its end.
          return askWith(await findToken(token), question);
        })
        .catch((error) => {
          const refusal = refusalIn(error);
          if (!refusal) throw error;
          // The user knows of no key.
          const { status, reason } = refusal;
          if (status === 401) throw signInEnded();
          const model = request.model_type;
          throw new ModelFailed(say('{model} failed: {reason}', { model, reason }));
        });
    },
  };
}

function refusalIn(error: unknown): ModelFailed['refusedKey'] {
  return error instanceof ModelFailed ? error.refusedKey : undefined;
}

function signInEnded(): ModelFailed {
  return new ModelFailed(say('You are not signed in with your subscription any more.'), {
    advice: say('Sign in again in Settings > Models.'),
  });
}
