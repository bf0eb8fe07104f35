import type { LocalValueBinding } from '#api/bundle-installs.ts';
import { Refused } from '../../http/routes.ts';
import type { Environment } from '../environment.ts';

/** Identifies a value in the host's vault, and what it was entered for. */
export interface SecretPlace
  extends Pick<LocalValueBinding, 'secret_ref' | 'account_scope_digest'> {
  space_id: string;
  revision_id: string;
  slot_id: string;
}

/** The host's vault. There is none without a host. */
export interface Secrets {
  isAvailable(place: SecretPlace): Promise<boolean>;
  /** Returns null when the value can't be read any more. */
  read(place: SecretPlace): Promise<string | null>;
  /** Fails if any of the Space's secrets couldn't be deleted. */
  forgetSpace(spaceId: string): Promise<void>;
}

export function openSecrets(broker: Environment['broker']): Secrets {
  async function ask(action: 'status' | 'resolve' | 'forget-space', about: Partial<SecretPlace>) {
    if (!broker) return null;
    const response = await fetch(`${broker.url}/workspace-secrets/${action}`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${broker.capability}` },
      body: JSON.stringify(about),
    }).catch(() => null);
    return response?.ok ? response.json() : null;
  }
  return {
    isAvailable: async (place) => (await ask('status', place))?.state === 'available',
    read: async (place) => (await ask('resolve', place))?.value ?? null,
    async forgetSpace(space_id) {
      const isForgotten = await ask('forget-space', { space_id });
      if (broker && !isForgotten)
        throw new Refused(503, "The Space's secrets can't be deleted now");
    },
  };
}
