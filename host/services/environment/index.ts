import { readFile } from 'node:fs/promises';
import { createTurns } from '#api/turns.ts';
import { readTextIfAny, writeWholeFile } from '#disk/whole-file.ts';
import type { Service, ServiceContext } from '../service.ts';
import { readValue, removeValue, setValue } from './env-text.ts';

/** The only values that count for all users, and the only ones that the page may read. */
const PROXY_KEYS = ['HTTP_PROXY', 'HTTPS_PROXY'];

interface EnvironmentOptions {
  /** What a user's file begins with. */
  template: string;
}

/**
 * The values that the user's agents get in their environment: in a file for each user, and in one for
 * all of them.
 */
export function createEnvironment(
  { folders, log }: ServiceContext,
  { template }: EnvironmentOptions,
): Service {
  // The page sends several changes at once, and each one rewrites a whole file.
  const inTurn = createTurns();

  async function readUsersFile(email: string): Promise<string> {
    const path = folders.userEnv(email);
    const text = await readTextIfAny(path);
    if (text !== null) return text;
    const beginning = await readFile(template, 'utf8');
    await writeWholeFile(path, beginning);
    return beginning;
  }

  function changeBoth(
    email: string,
    { key, change, action }: { key: string; change(text: string): string; action: string },
  ): Promise<{ success: true }> {
    if (!/^\w+$/.test(key)) throw new Error('Invalid environment key');
    return inTurn(async () => {
      await writeChange(folders.userEnv(email), await readUsersFile(email), change);
      try {
        await writeChange(
          folders.globalEnv,
          (await readTextIfAny(folders.globalEnv)) ?? '',
          change,
        );
      } catch (error) {
        log.error(`[ENV] global ${action} error: ${(error as Error).message}`);
        // Nobody looks for a proxy in the user's own file.
        if (PROXY_KEYS.includes(key)) throw error;
      }
      return { success: true };
    });
  }

  return {
    operations: {
      'get-env-path': (email) =>
        inTurn(async () => {
          await readUsersFile(email);
          return folders.userEnv(email);
        }),
      async 'env-write'(email, { key, value }) {
        if (typeof value !== 'string' || /[\r\n]/.test(value)) {
          throw new Error('Invalid environment value');
        }
        return changeBoth(email, {
          key,
          change: (text) => setValue(text, key, value),
          action: 'env-write',
        });
      },
      async 'env-remove'(email, key) {
        return changeBoth(email, {
          key,
          change: (text) => removeValue(text, key),
          action: 'env-remove',
        });
      },
      async 'read-global-env'(key) {
        if (PROXY_KEYS.includes(key)) return { value: await readEnvValue(folders.globalEnv, key) };
        log.warn(`[ENV] Blocked read of disallowed global env key: ${key}`);
        return { value: null };
      },
    },
  };
}

/** A value of an environment file, without the quotes around it; null when it isn't there. */
export async function readEnvValue(path: string, key: string): Promise<string | null> {
  return readValue((await readTextIfAny(path)) ?? '', key);
}

async function writeChange(
  path: string,
  text: string,
  change: (text: string) => string,
): Promise<void> {
  const changed = change(text);
  if (changed !== text) await writeWholeFile(path, changed);
}
