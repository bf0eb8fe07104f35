import { sha256Hex } from '#page/foundation/digests.ts';

/** Ties stored secrets to the account that entered them. */
export function accountScopeDigest(actorId: string): Promise<string> {
  return sha256Hex(`quelix-account:${actorId.trim().toLowerCase()}`);
}
