import { randomUUID } from 'node:crypto';
import { extname, join } from 'node:path';
import querystring from 'node:querystring';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { ContentBlock } from '@modelcontextprotocol/sdk/types.js';
import type { JSONSchema7 } from 'ai';
import mime from 'mime';
import { writeWholeFile } from '#disk/whole-file.ts';
import { say } from '../../../../texts/index.ts';
import { showArguments } from '../../approvals/shown-arguments.ts';
import type { LongTexts } from '../long-results.ts';
import { shortLine } from '../shorten.ts';
import type { Tool } from '../tool.ts';
import type { Connector, Listed } from './connector.ts';
import type { KeepFile } from './connector-results.ts';

const CALL_LIMIT_MS = 10 * 60_000;
/** A search may return links to very many files. */
const MOST_LINKED = 10;

export interface ResultPlaces {
  /** Its folder also gets the pictures that the tools return. */
  longTexts: LongTexts;
  /** Keeps other files that they return. */
  keepFile: KeepFile;
}

interface ResultHandling extends ResultPlaces {
  /** Hides what the server knows of the user's secrets. */
  hide(text: string): string;
}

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

/** Agents can't open addresses that only the server knows, so what they lead to takes their place. */
async function withLinked(
  content: ContentBlock[],
  client: Client,
  signal: AbortSignal,
): Promise<ContentBlock[]> {
  let read = 0;
  const parts = content.map(async (part): Promise<ContentBlock[]> => {
    const isLink = part.type === 'resource_link' && !/^https?:/i.test(part.uri);
    if (!isLink || !client.getServerCapabilities()?.resources || ++read > MOST_LINKED)
      return [part];
    const { contents } = await client
      .readResource({ uri: part.uri }, { signal })
      .catch(() => ({ contents: [] }));
    if (contents.length === 0) return [part];
    return contents.map((resource) => ({ type: 'resource', resource }));
  });
  return (await Promise.all(parts)).flat();
}

/** Returns the first picture as one that the agent sees at once. It can read the others. */
async function readContent(
  content: ContentBlock[],
  { name, longTexts, longest, keepFile, hide }: ResultHandling & { name: string; longest?: number },
): Promise<{ text: string; picture?: string }> {
  const saved: string[] = [];
  const lines: string[] = [];
  for (const part of content) {
    if (part.type === 'text') lines.push(part.text);
    else if (part.type === 'resource_link') lines.push(part.uri);
    else if (part.type === 'image') {
      const picture = `${randomUUID()}.${mime.getExtension(part.mimeType) ?? 'png'}`;
      const path = join(longTexts.folder, picture);
      await writeWholeFile(path, Buffer.from(part.data, 'base64'));
      lines.push(`Picture: ${path}`);
      saved.push(path);
    } else if (part.type === 'audio') {
      const file = fileName(name, part.mimeType);
      lines.push(`File: ${await keepFile(file, Buffer.from(part.data, 'base64'))}`);
    } else if (part.type === 'resource') {
      const { resource } = part;
      if ('blob' in resource) {
        const file = fileName(resource.uri, resource.mimeType);
        lines.push(`File: ${await keepFile(file, Buffer.from(resource.blob, 'base64'))}`);
      } else lines.push(resource.text);
    }
  }
  return { text: await longTexts.beginningOf(hide(lines.join('\n')), longest), picture: saved[0] };
}

/** Without its ending, no program would know what is in the file. */
function fileName(address: string, type = ''): string {
  const [path = ''] = address.split(/[?#]/);
  const name = querystring.unescape(path.replace(/^.*\//s, ''));
  // The list begins with a name that hardly anybody knows.
  const extension = type === 'audio/mpeg' ? 'mp3' : mime.getExtension(type);
  return extname(name) || !extension ? name : `${name}.${extension}`;
}
