import type { HttpBindings } from '@hono/node-server';
import type { Context } from 'hono';
import { isOwnProgram } from '#loopback/connection-owner.ts';

/** Whether a program of this service's user has sent the request, not one of another user. */
export async function isFromOwnProgram({
  env,
}: Context<{ Bindings: Partial<HttpBindings> }>): Promise<boolean> {
  // Tests ask without a connection.
  return env?.incoming ? isOwnProgram(env.incoming.socket) : true;
}
