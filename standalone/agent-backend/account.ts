import type { Context } from 'hono';
import type { BackendRequests } from '#api/backend.ts';
import type { AccountId, User } from '#api/user.ts';
import type { Routes } from '../http/routes.ts';

/** The handlers know for which account they were called. */
export type BackendRoutes = Routes<BackendRequests, AccountId>;

/** The page names the signed-in account in each request. */
export function findAccount({ req }: Context): AccountId {
  return req.header('x-user-id') || null;
}

export function accountOf({ user_id }: Pick<User, 'user_id'>): AccountId {
  return user_id === undefined ? null : String(user_id);
}
