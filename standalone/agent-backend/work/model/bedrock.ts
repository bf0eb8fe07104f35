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
