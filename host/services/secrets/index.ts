export { type GetCipher, shareCipher } from './shared-cipher.ts';
export { createSecretVault, type ResolvedSecret, type SecretVault } from './vault.ts';
