import { createHash } from 'node:crypto';
import type { ContentBlock } from '@modelcontextprotocol/sdk/types.js';
import type { JSONSchema7 } from 'ai';
import { say } from '../../../../texts/index.ts';
import { showArguments } from '../../approvals/shown-arguments.ts';
import { shortLine } from '../shorten.ts';
import type { Tool } from '../tool.ts';
import { type ResultHandling, readContent, withLinked } from './connector-results.ts';
import type { Connector, Listed } from './running-connector.ts';

const CALL_LIMIT_MS = 10 * 60_000;
/** Of what it says of a tool, in characters. */
const LONGEST_ABOUT = 500;

/** The key of the user's approval of a server as a whole. */
export function keyOfServer(name: string): string {
  return `use ${name}`;
}

/** Returns a tool of an MCP server as one that agents can use. */
export function connectorTool(
  connector: Connector,
  server: { name: string; isOurs: boolean; title?: string; definition: string },
  tool: Listed,
  handling: ResultHandling,
): Tool {
  const { name, description = '', inputSchema, annotations } = tool;
  const method = annotations?.title ?? name;
  // Other servers could call themselves like one that the user trusts.
  const title = (server.isOurs && server.title) || server.name;
  // By this the page tells connectors from what else an agent uses.
  const kit = /mcp|connector/i.test(title) ? title : `${title} MCP`;
  // Any server can claim anything about its tools, so the user has to trust it first.
  const onlyReads = annotations?.readOnlyHint === true;
  const isHarmless = server.isOurs && annotations?.destructiveHint === false;
  const kind = onlyReads ? 'tell' : isHarmless ? 'step' : 'act';
  return {
    reach: 'connector',
    description: handling.hide(description),
    schema: inputSchema as JSONSchema7,
    // The server checks the arguments itself.
    read: (input) => input,
    label: (input) => ({ kit, method, input: JSON.stringify(input) }),
    approval: async (input) =>
      onlyReads && server.isOurs
        ? null
        : {
            kind,
            title: say('Use {name}', { name: title }),
            question: say('Use {name}: {action}?', { name: title, action: shortLine(method) }),
            details: showArguments(input),
            about: () => `${name}: ${shortLine(handling.hide(description), LONGEST_ABOUT)}`,
            isByConnector: true,
            target: title,
            key: onlyReads ? keyOfServer(server.name) : `call ${server.name} ${name}`,
            covers: onlyReads
              ? say('A yes for the task covers all tools of this connector that only read.')
              : say('A yes for the task covers every call of this tool.'),
            lasting: onlyReads ? { state: { definition: server.definition } } : undefined,
            isAboutOther: onlyReads,
          },
    asksAhead: true,
    async use(input, { signal, wrote, longest }) {
      const call = { name, arguments: input as Record<string, unknown> };
      const options = { signal, timeout: CALL_LIMIT_MS, resetTimeoutOnProgress: true };
      const { result, content } = await connector.call(async (client) => {
        const answer = await client.callTool(call, undefined, options);
        const parts = (answer.content ?? []) as ContentBlock[];
        return { result: answer, content: await withLinked(parts, client, signal) };
      });
      const { text, picture } = await readContent(content, {
        name,
        longTexts: handling.longTexts,
        hide: handling.hide,
        longest,
        async keepFile(given, bytes) {
          const path = await handling.keepFile(given, bytes);
          wrote(path);
          return path;
        },
      });
      if (result.isError) throw new Error(text);
      if (picture) return { text, picture };
      return text || JSON.stringify(result.structuredContent ?? 'Done, without an answer.');
    },
  };
}

const LONGEST_NAME = 64;

/** Returns the name by which models call a server's tool. */
export function toolName(server: string, tool: string): string {
  return fitName(`${server}__${tool}`);
}

/**
 * Model services accept only these characters, no digit at the beginning, and no long names. Names
 * that lose more than spaces and signs end with a mark, because several could become the same.
 */
export function fitName(whole: string): string {
  const name = whole.replace(/[^\w-]+/g, '_').replace(/^(?=[\d-])/, '_');
  if (name.length <= LONGEST_NAME && /^\p{ASCII}*$/u.test(whole)) return name;
  const mark = `_${createHash('sha256').update(whole).digest('hex').slice(0, 8)}`;
  return name.slice(0, LONGEST_NAME - mark.length) + mark;
}
