import { existsSync } from 'node:fs';
import { stripVTControlCharacters } from 'node:util';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import { isSecretName } from '../../../../bundles/server-definitions.ts';
import { say } from '../../../../texts/index.ts';
import { withoutKey } from '../../failures/secrets-in-failures.ts';
import { answeredInPlaceOf, unreachable } from '../../failures/unreachable.ts';
import { describeMissing } from '../missing-folder.ts';
import { hiderOf } from '../secrets-in-results.ts';
import { CONNECTION_CLOSED } from './cut-connection.ts';

const MOST_LINES = 5;
const LONGEST_LINE = 300;
/**
 * The way to an error in the server's own code, and what npm adds to each error of a compiler. They would push out what
 * the error says.
 */
const SURROUNDINGS =
  /^(gyp ERR! stack)?\s+at |^gyp (info|ERR! (System|command|cwd|node|not ok|\$npm))/;
/** A code of the protocol's library. */
const TIMED_OUT = -32001;

/** What is known of a server that doesn't work. */
interface Traces {
  /** What it has written to its error output. */
  output?: string;
  /** The title or the address of a page that has answered in its place. */
  page?: string;
  /** Values that were filled in. */
  secrets?: string[];
  /** What has no value, such as "${MY_TOKEN}". */
  missing?: string[];
  /** What stands in the address and the headers for values that are kept elsewhere. */
  placeholders?: string[];
}

/**
 * Says in plain words why a server doesn't work, and adds the last lines of its error output, which
 * often tell what to do.
 */
export function explainConnectorFailure(
  error: Error,
  server: McpServer,
  { output = '', page = '', secrets = [], missing = [], placeholders = [] }: Traces = {},
): Error {
  const hide = hiderOf(secrets) ?? ((text: string) => text);
  const reason = [hide(reasonOf(error, server, { page, missing, placeholders }))];
  if (missing.length > 0) {
    reason.push(say('There is no value for {names}.', { names: missing.join(', ') }));
  }
  return new Error([...reason, ...lastLines(hide(output), server)].join('\n'));
}

/** Says why a call got no answer. `error` is what Node's "fetch" has thrown. */
export function explainLostCall(error: TypeError, { url = '' }: McpServer): Error {
  const { code } = Object(error.cause) as { code?: unknown };
  if (code === 'UND_ERR_SOCKET' || code === 'ECONNRESET') return new Error('Connection closed');
  return URL.canParse(url) && code ? unreachable(new URL(url).host, error) : error;
}

function reasonOf(
  error: Error & { code?: unknown },
  server: McpServer,
  { page, missing, placeholders }: Required<Pick<Traces, 'page' | 'missing' | 'placeholders'>>,
): string {
  const { command, url, cwd, headers } = server;
  const { code, message } = error;
  if (command) {
    // Systems answer "EACCES" if they may not look into a folder of the search path.
    if (code === 'ENOENT' || (code === 'EACCES' && !/[\\/]/.test(command))) {
      return typeof cwd === 'string' && cwd && !existsSync(cwd)
        ? describeMissing(cwd)
        : say("{name} isn't installed.", { name: command });
    }
    if (code === CONNECTION_CLOSED)
      return say('{name} ended before it was ready.', { name: command });
    if (code === TIMED_OUT) return say('{host} does not answer.', { host: command });
  } else {
    if (!url) return say('It names neither a command nor an address.');
    if (!URL.canParse(url)) {
      return say('"{address}" is not the address of a service.', { address: url });
    }
    const { host, origin, pathname, searchParams } = new URL(url);
    if (code === TIMED_OUT) return say('{host} does not answer.', { host });
    // The library found a web page at this very address, for example.
    if (code === -1) {
      return say('"{address}" is not the address of a service.', { address: origin + pathname });
    }
    if (page) return answeredInPlaceOf(host, page);
    const hasKey = [...Object.entries(headers ?? {}), ...searchParams].some(isKey);
    if ((code === 401 || (code === 403 && hasKey)) && missing.length === 0) {
      if (hasKey && placeholders.length > 0) {
        return say('{host} refused the key. Change the value of {names}, and start Quelix again.', {
          host,
          names: placeholders.join(', '),
        });
      }
      if (hasKey) {
        return say(
          '{host} refused the key. Delete the connector, and add it again with the new key.',
          { host },
        );
      }
      return say(
        '{host} wants you to sign in. Add a local connector with this command instead: {command}',
        { host, command: `npx -y mcp-remote ${origin}${pathname}` },
      );
    }
    if (typeof code === 'number' && code >= 400) {
      return say('{host} refused the request: {reason}', { host, reason: `HTTP ${code}` });
    }
    if (error instanceof TypeError) return unreachable(host, error).message;
  }
  const said = message.replace(/^MCP error -?\d+: /, '');
  return said === message ? message : secretsOf(server).reduce(withoutKey, said);
}

/** Headers with keys have many names. Others choose a language, or what the server offers. */
function isKey([name, value]: [string, unknown]): boolean {
  return isSecretName(name) || /(?=\S*\d)(?=\S*[a-z])\S{12}/i.test(String(value));
}

function lastLines(output: string, server: McpServer): string[] {
  const open = secretsOf(server).reduce(withoutKey, stripVTControlCharacters(output));
  return open
    .split(/\r?\n/)
    .filter((line) => line.trim() && !SURROUNDINGS.test(line))
    .slice(-MOST_LINES)
    .map((line) => line.slice(0, LONGEST_LINE));
}

/** Returns whatever could be a secret, because some servers repeat their settings. */
function secretsOf({ env, headers, args }: McpServer): string[] {
  const values = [env, headers].flatMap((group) => Object.values(group ?? {})).map(String);
  const words = normalizeConnectorArgs(args).flatMap((text) => text.split(/[\s=:@/?&]+/));
  return [
    ...values.flatMap((value) => [value, ...value.split(/\s+/)]),
    ...words.filter((word) => /\d/.test(word) && /[a-z]/i.test(word)),
  ].sort((one, other) => other.length - one.length);
}
