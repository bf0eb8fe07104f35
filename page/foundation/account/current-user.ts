import { useMemo } from 'react';
import type { User } from '#api/user.ts';
import { getAuthStore, useAuthStore } from './auth-store.ts';

/** Null while nobody is signed in. */
export function currentUser(): User | null {
  const { email, user_id } = getAuthStore();
  return toUser(email, user_id);
}

/** Stays the same object until another user signs in. */
export function useCurrentUser(): User | null {
  const email = useAuthStore((state) => state.email);
  const userId = useAuthStore((state) => state.user_id);
  return useMemo(() => toUser(email, userId), [email, userId]);
}

function toUser(email: string | null, userId: number | null): User | null {
  return email ? { email, user_id: userId ?? undefined } : null;
}

/** Names the author of a change. */
export function actorIdOf({ email, user_id }: User): string {
  return String(user_id ?? email);
}
