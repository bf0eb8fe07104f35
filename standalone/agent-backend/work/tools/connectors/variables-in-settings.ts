import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, resolve } from 'node:path';
import { parseEnv } from 'node:util';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import { decodeText } from '#api/decode-text.ts';
import { isSecretName } from '../../../../bundles/server-definitions.ts';
import { say } from '../../../../texts/index.ts';
import { nameOf } from '../../approvals/files-run-by-connectors.ts';
import { terminalVariables } from '../terminal-environment.ts';

const PLACEHOLDER = /\$\{(\w+)\}/g;
/** Shells fill in variables themselves, and mind what is quoted. */
const SHELL = /^(?:(?:ba|da|fi|k|z)?sh|pwsh|powershell)$/i;
/**
 * Addresses of sites, computers and mailboxes, and words with small numbers, such as "debug" and "eu-west-1". Hiding
 * them would spoil most results of the server's tools.
 */
const PUBLIC = [
  /^https?:\/\/[\w.:-]+(?:\/[a-z/]{0,20})?$/i,
  /^(?:localhost|\d{1,3}(?:\.\d{1,3}){3}|(?:[a-z\d-]{1,30}\.){1,4}[a-z]{2,10})(?::\d{1,5})?$/,
  /^[\w.+-]+@[\w-]+(?:\.[\w-]+)+$/,
  /^(?:[a-z]{1,20}|\d{1,5})(?:[ ._/-](?:[a-z]{1,20}|\d{1,5})){0,2}$/i,
];
/** Hiding the user's name would spoil results, too: it is part of many paths. */
const NAMES_USER = /^(?:USER(?:NAME)?|LOGNAME)$/;

/** A server as it starts: with a value in place of each name, as in "Bearer ${MY_TOKEN}". */
export interface FilledServer {
  server: McpServer;
  /** The values that only the server may know. */
  secrets: string[];
  /** The names without a value. Some servers know what they stand for. */
  missing: string[];
}

/**
 * Call this only for servers that the user has added: others could name any secret of the user's. The values come from
 * the server's own variables, its file with variables, and the user's environment, in this order.
 */
export async function fillIn(server: McpServer): Promise<FilledServer> {
  const { command, args, url, cwd, headers, env = {}, envFile } = server;
  // Asking the user's terminal takes a moment.
  const isWhole = !envFile && JSON.stringify(server).search(PLACEHOLDER) < 0;
  if (isWhole) return { server, secrets: [], missing: [] };
  const secrets = new Set<string>();
  const missing = new Set<string>();
  const variables = new Map(Object.entries(await terminalVariables()));

  /** `within` are the variables whose values are being filled in: "PATH=/opt/tool:${PATH}" means the one outside. */
  function fill(text: unknown, within: string[] = []): string {
    return String(text).replace(PLACEHOLDER, (placeholder, name: string) => {
      const isOwn = Object.hasOwn(env, name) && !within.includes(name);
      const value = isOwn ? fill(env[name], [...within, name]) : variables.get(name);
      if (value === undefined) missing.add(placeholder);
      else if (isSecret(name, value)) secrets.add(value);
      return value ?? placeholder;
    });
  }
  const file = envFile ? fill(envFile) : '';
  // The file may say in which folder the server starts, unless it is looked for there.
  const place = isAbsolute(file) || !cwd ? homedir() : fill(cwd);
  const fromFile = file ? await readVariables(resolve(place, file)) : {};
  for (const [name, value] of Object.entries(fromFile)) {
    variables.set(name, value);
    if (isSecret(name, value)) secrets.add(value);
  }
  const start = cwd ? fill(cwd) : undefined;
  const words = normalizeConnectorArgs(args);
  const hasShell = [command ?? '', ...words].some((word) => SHELL.test(nameOf(word)));
  const ownVariables = Object.entries(env).map(([name, value]) => [name, fill(value, [name])]);
  const filledHeaders = Object.entries(headers ?? {}).map(([name, value]) => [name, fill(value)]);
  const filled: McpServer = {
    ...server,
    ...(command && { command: fill(command) }),
    ...(args && { args: hasShell ? words : words.map((word) => fill(word)) }),
    ...(url && { url: fill(url) }),
    ...(start && { cwd: start }),
    headers: Object.fromEntries(filledHeaders),
    env: { ...fromFile, ...Object.fromEntries(ownVariables) },
  };
  return { server: filled, secrets: [...secrets], missing: [...missing] };
}

/** Returns what of the server's address and headers stands for a value that is kept elsewhere. */
export function placeholdersIn({ url, headers, env = {} }: McpServer): string[] {
  const found = JSON.stringify([url, headers]).matchAll(PLACEHOLDER);
  return [...found].flatMap(([whole, name = '']) => (Object.hasOwn(env, name) ? [] : whole));
}

/** Returns the user's servers as they would start now. Those that couldn't stay as they are. */
export async function fillInAll(
  servers: Record<string, McpServer>,
): Promise<Record<string, McpServer>> {
  const filled = Object.entries(servers).map(async ([name, server]) => [
    name,
    await fillIn(server).then(
      (one) => one.server,
      () => server,
    ),
  ]);
  return Object.fromEntries(await Promise.all(filled));
}

async function readVariables(file: string): Promise<Record<string, string>> {
  try {
    const text = decodeText(await readFile(file));
    if (text.includes('\0')) throw new Error('It is no text');
    return parseEnv(text) as Record<string, string>;
  } catch {
    throw new Error(say('Its file with variables cannot be read: {path}', { path: file }));
  }
}

function isSecret(name: string, value: string): boolean {
  if (NAMES_USER.test(name) || (isAbsolute(value) && existsSync(value))) return false;
  return isSecretName(name) || !PUBLIC.some((form) => form.test(value));
}
