import type { SecretCipher } from '#host/platform/index.ts';

/** Null while secrets can't be kept safely on this computer. */
export type GetCipher = () => Promise<SecretCipher | null>;

/** Asks the system's keyring once for everybody, and only when the first secret is needed. */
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
