import type { SecretCipher } from '#host/platform/index.ts';

/** Resolves to null while secrets can't be stored safely on this computer. */
export type GetCipher = () => Promise<SecretCipher | null>;

/** Opens the system's keyring once for all callers, and only when the first secret is needed. */
export function shareCipher(open: GetCipher): GetCipher {
  let opening: ReturnType<GetCipher> | null = null;
  return () => {
    opening ??= open().then((cipher) => {
      // The user may unlock the keyring later.
      if (!cipher) opening = null;
      return cipher;
    });
    return opening;
  };
}
