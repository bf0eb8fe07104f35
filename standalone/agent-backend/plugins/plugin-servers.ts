import type {
  CredentialRequirement,
  PluginServer,
  PublicValue,
  SkippedItem,
} from '#api/agent-plugins.ts';
import { isRecord } from '#api/json.ts';
import { numberNames, toSkillDirName } from '#api/skill-names.ts';
import { say } from '../../texts/index.ts';
import { digestOf } from './plugin-files.ts';

/** A placeholder for a value that each user provides, such as `${API_TOKEN}` or `${PORT:-80}`. */
export const SLOT = /\$\{([A-Za-z_]\w*)(?::-[^}]{0,200})?\}/g;
/** A placeholder for the plugin's folder. Each application has its own name for it. */
const OWN_FOLDER = /\$\{\w*ROOT\}/;

/** An MCP server as a Space's profile stores it. */
export interface ServerDefinition {
  shown: PluginServer;
  /** Contains `${NAME}` in place of each value that the user provides. */
  definition: {
    command?: string;
    args?: string[];
    url?: string;
    type?: string;
    cwd?: string;
    env: Record<string, string>;
    headers: Record<string, string>;
    secretEnvironment: Record<string, string>;
    secretHeaders: Record<string, string>;
  };
  secretSlots: string[];
}

export interface FoundServers {
  servers: ServerDefinition[];
  skipped: SkippedItem[];
  requirements: CredentialRequirement[];
}

/** Reads the `mcpServers` record that many applications use. */
export function readServers(given: unknown): FoundServers {
  const servers: ServerDefinition[] = [];
  const skipped: SkippedItem[] = [];
  // Also names a file, and not every computer tells files apart by case.
  const ownName = numberNames((name) => toSkillDirName(name).toLowerCase());
  for (const [name, server] of Object.entries(isRecord(given) ? given : {})) {
    const found = readServer(toSkillDirName(ownName(name)), name, isRecord(server) ? server : {});
    if ('reason' in found) skipped.push(found);
    else servers.push(found);
  }
  const requirements = servers.flatMap(({ shown, secretSlots }) =>
    secretSlots.map((slot) => ({
      requirement_key: `mcp_secret:${shown.id}:${slot}`,
      label: slot,
      requirement_kind: 'mcp_secret',
      required: true,
      description: say('For the MCP server {name}', { name: shown.name }),
    })),
  );
  return { servers, skipped, requirements };
}

function readServer(
  id: string,
  name: string,
  server: Record<string, unknown>,
): ServerDefinition | SkippedItem {
  const text = (key: string) => (typeof server[key] === 'string' ? server[key] : undefined);
  const { command, cwd, url } = { command: text('command'), cwd: text('cwd'), url: text('url') };
  const args = Array.isArray(server.args) ? server.args.map(String) : [];
  const skip = (reason_code: string, reason: string) => ({ id, name, reason_code, reason });
  if (server.disabled === true) return skip('switched_off', say('It is switched off.'));
  if (!command && !url)
    return skip('no_transport', say('It names neither a command nor an address.'));
  if (
    [command, cwd, ...args].some((one) => one && (OWN_FOLDER.test(one) || /^\.\.?\//.test(one)))
  ) {
    return skip(
      'needs_plugin_files',
      say("It runs files of the plugin, which a profile can't carry."),
    );
  }
  if (slotsOf([command, cwd, url, ...args]).length > 0) {
    return skip('secret_in_command', say('It needs a secret in its command line or address.'));
  }
  const environment = splitValues(server.env);
  const headers = splitValues(server.headers);
  return {
    shown: {
      id,
      name,
      transport: command ? 'stdio' : (text('type') ?? 'http'),
      ...(command ? { command, args } : { url }),
      cwd,
      env_names: environment.names,
      header_names: headers.names,
      public_environment: environment.shown,
      public_headers: headers.shown,
    },
    definition: {
      ...(command ? { command, args } : { url, type: text('type') }),
      ...(cwd && { cwd }),
      env: environment.open,
      headers: headers.open,
      secretEnvironment: environment.secret,
      secretHeaders: headers.secret,
    },
    secretSlots: slotsOf([...Object.values(environment.secret), ...Object.values(headers.secret)]),
  };
}

/** Separates fixed values from those that each user provides. */
function splitValues(given: unknown) {
  const values = Object.entries(isRecord(given) ? given : {}).map(
    ([name, value]) => [name, String(value)] as const,
  );
  const isSecret = ([, value]: readonly [string, string]) => slotsOf([value]).length > 0;
  const open = values.filter((value) => !isSecret(value));
  return {
    names: values.map(([name]) => name),
    open: Object.fromEntries(open),
    secret: Object.fromEntries(values.filter(isSecret)),
    // Any part of a value may change what the server runs, also one beside a placeholder.
    shown: values.map(
      ([name, value]): PublicValue => ({
        name,
        value,
        truncated: false,
        value_digest: digestOf(value),
      }),
    ),
  };
}

function slotsOf(texts: (string | undefined)[]): string[] {
  const names = texts.flatMap((text) =>
    [...(text ?? '').matchAll(SLOT)].map(([, name = '']) => name),
  );
  return [...new Set(names)];
}
