import type { APICallError, LanguageModelMiddleware } from 'ai';

const USUAL_REGION = 'us-east-1';
/** The settings suggest it, whichever region the user chooses. */
const SUGGESTED_ADDRESS = `https://bedrock-runtime.${USUAL_REGION}.amazonaws.com`;
const REGION_IN_ADDRESS = /^https?:\/\/[^/]*\bbedrock-runtime[^./]*\.([a-z]+(?:-[a-z]+)+-\d+)\./;

/** The address and the signature of a request must name the same region. */
export function findRegion(
  address: string,
  chosen: string | undefined,
): { region: string; baseURL: string } {
  const region = chosen?.trim() || USUAL_REGION;
  const baseURL = address.trim().replace(/\/+$/, '') || SUGGESTED_ADDRESS;
  if (baseURL === SUGGESTED_ADDRESS) {
    return { region, baseURL: baseURL.replace(USUAL_REGION, region) };
  }
  return { region: REGION_IN_ADDRESS.exec(baseURL)?.[1] ?? region, baseURL };
}

/** Models that can't keep a question for the next one, each with its service. */
const forgetful = new Set<string>();

/** Asks models that refuse marks for their cache without them. */
export function sparesCache(service: string): LanguageModelMiddleware {
  return {
    specificationVersion: 'v3',
    async wrapStream({ doStream, params, model }) {
      const name = `${service} ${model.modelId}`;
      const askPlainly = () => {
        const prompt = params.prompt.map((message) => ({ ...message, providerOptions: undefined }));
        return model.doStream({ ...params, prompt });
      };
      if (forgetful.has(name)) return askPlainly();
      try {
        return await doStream();
      } catch (error) {
        const { message, responseBody } = error as APICallError;
        if (!/cach/i.test(`${message} ${responseBody}`)) throw error;
        forgetful.add(name);
        return askPlainly();
      }
    },
  };
}
