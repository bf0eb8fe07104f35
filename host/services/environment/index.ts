import { readFile } from 'node:fs/promises';
import { createTurns } from '#api/turns.ts';
import { readTextIfAny, writeWholeFile } from '#disk/whole-file.ts';
import type { Service, ServiceContext } from '../service.ts';
import { readValue, removeValue, setValue } from './env-text.ts';

/** The only values that apply to all users, and the only ones the page may read. */
const PROXY_KEYS = ['HTTP_PROXY', 'HTTPS_PROXY'];

interface EnvironmentOptions {
  /** The initial content of a user's file. */
  template: string;
}

/**
 * Manages the environment variables of the user's agents, in one file per user and one for all
 * users.
 */
export function createEnvironment(
  { folders, log }: ServiceContext,
  { template }: EnvironmentOptions,
): Service {
  // The page sends several changes at once, and each of them rewrites a whole file.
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
        // The proxy is only ever read from the global file.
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

/** Returns a value from an environment file without its quotes, or null when it isn't set. */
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
