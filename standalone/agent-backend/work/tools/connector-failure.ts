import { existsSync } from 'node:fs';
import { stripVTControlCharacters } from 'node:util';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import { say } from '../../../texts/index.ts';
import { withoutKey } from '../secrets-in-failures.ts';
import { answeredInPlaceOf, unreachable } from '../unreachable.ts';
import { describeMissing } from './in-folder.ts';
import { CONNECTION_CLOSED } from './lost-answer.ts';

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
}

/**
 * Says in plain words why a server doesn't work, and adds the last lines of its error output, which
 * often tell what to do.
 */
export function explainConnectorFailure(
  error: Error,
  server: McpServer,
  { output = '', page = '' }: Traces = {},
): Error {
  return new Error([reasonOf(error, server, page), ...lastLines(output, server)].join('\n'));
}

function reasonOf(
  error: Error & { code?: unknown },
  { command, url, cwd, headers }: McpServer,
  page: string,
): string {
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
    const { host, origin, pathname } = new URL(url);
    if (code === TIMED_OUT) return say('{host} does not answer.', { host });
    // The library found a web page at this very address, for example.
    if (code === -1) {
      return say('"{address}" is not the address of a service.', { address: origin + pathname });
    }
    if (page) return answeredInPlaceOf(host, page);
    const hasKey = Object.keys(headers ?? {}).some((name) => /^authorization$/i.test(name));
    if (code === 401 && !hasKey) {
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
  return message.replace(/^MCP error -?\d+: /, '');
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
