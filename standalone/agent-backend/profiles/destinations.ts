import type { McpServer } from '#api/backend.ts';
import type { McpDestination } from '#api/bundle-installs.ts';
import { decodeText } from '#api/decode-text.ts';
import { showOnOneLine } from '#api/hidden-characters.ts';
import { isRecord } from '#api/json.ts';
import { isLoopbackHost } from '#api/loopback.ts';
import { isBundleReference } from '#api/workspace-bundles.ts';
import type { McpServerDefinition } from '#api/workspace-configuration.ts';
import { digestOfRecord, sha256 } from '../../bundles/manifest.ts';
import { readServers, type ServerDefinition, SLOT } from '../plugins/plugin-servers.ts';

/** Reads one of the profile's files by its reference. Returns null if it doesn't exist. */
type ReadAsset = (reference: string) => Promise<Uint8Array | null>;

/** These run the file that their first argument names. */
const INTERPRETERS =
  /^(node|deno|bun|python[\d.]*|ruby|perl|php|lua|sh|bash|zsh|pwsh|powershell)(\.exe)?$/i;
/** These download the package that their first argument names, and run it. */
const FETCHERS = /^(npx|bunx|uvx)(\.cmd|\.exe)?$/i;
/** Options that change nothing about what a fetcher downloads. */
const HARMLESS = /^(-y|--yes|-q|--quiet)$/;
const EXACT_PACKAGE =
  /^(@[\w.-]+\/)?\w[\w.-]*(\[[\w,-]+\])?(@\d+\.\d+\.\d+([-+][\w.+-]+)?|==\d[\w.+-]*)$/;
/**
 * Variables by which a system, an interpreter or a fetcher finds what it runs, or loads something
 * else before.
 */
const STEERING = [
  /^(PATH|PATHEXT|HOME|USERPROFILE|APPDATA|COMSPEC|(LD|DYLD|XDG|SSL_CERT)_.*)$/i,
  /^(BASH_.*|SHELLOPTS|PS4|ZDOTDIR|PSMODULEPATH)$/i,
  /^(NODE_(OPTIONS|PATH|EXTRA_CA_CERTS|TLS_.*)|(NPM_CONFIG|BUN|DENO|UV|PIP)_.*)$/i,
  /^(PYTHON(?!UNBUFFERED$|UTF8$|IOENCODING$).*|PERL5.*|RUBY(OPT|LIB)|PHPRC|(GEM|PHP|LUA)_.*)$/i,
];

/** With or without a scheme: `https://kitchen.test`, `kitchen.test:80`, `10.0.0.1`, `[::1]`. */
const ADDRESS = /:[\\/]|[\p{L}\d-]\.\p{L}{2}|\d(\.\d+){3}|\[[\da-f]*:/iu;

export interface Destination {
  shown: McpDestination;
  definition: ServerDefinition['definition'] | null;
}

/** Finds out what an MCP server of a profile would run or connect to, and which values it gets. */
export async function readDestination(
  { id, definition: definition_ref, secretSlots }: McpServerDefinition,
  readAsset: ReadAsset,
): Promise<Destination> {
  const content = isBundleReference(definition_ref) ? await readAsset(definition_ref) : null;
  const found = content && parseDefinition(id, content);
  const nothing = {
    mcp_id: id,
    destination_kind: 'unavailable',
    executable_command: '',
    argument_preview: [],
    endpoint_url: '',
    cwd_scope: '',
    definition_ref,
    definition_digest: '',
    attestation_digest: '',
    secret_slots: secretSlots,
    public_environment: [],
    public_headers: [],
  };
  if (!found) return { shown: nothing, definition: null };

  const { definition, shown: server } = found;
  const { command = '', args = [], url = '' } = server;
  const open = (values: Record<string, string>) =>
    Object.entries(values).map(([name, value]) => ({ name, value_digest: sha256(value) }));
  const files = await Promise.all(
    args.filter(isBundleReference).map(async (reference) => {
      const file = await readAsset(reference);
      return [reference, file && sha256(file)] as const;
    }),
  );
  const isWhole = files.every(([, digest]) => digest !== null);
  const told: Omit<McpDestination, 'attestation_digest'> = {
    ...nothing,
    destination_kind: isWhole ? kindOf(found) : 'unavailable',
    executable_command: command,
    argument_preview: args,
    endpoint_url: url,
    cwd_scope: server.cwd ?? '',
    definition_digest: sha256(content),
    secret_slots: [...new Set([...secretSlots, ...found.secretSlots])],
    secret_environment_bindings: Object.entries(definition.secretEnvironment).flatMap(
      ([environment_variable, value]) =>
        [...value.matchAll(SLOT)].map(([, slot_id = '']) => ({ slot_id, environment_variable })),
    ),
    public_environment: open(definition.env),
    public_headers: open(definition.headers),
  };
  return { shown: { ...told, attestation_digest: digestOfRecord({ told, files }) }, definition };
}

/** Accepts the format of converted plugins and the one that other programs use. */
function parseDefinition(id: string, content: Uint8Array): ServerDefinition | null {
  let json: unknown;
  try {
    json = JSON.parse(decodeText(content));
  } catch {
    return null;
  }
  if (!isRecord(json)) return null;
  const [listed] = Object.values(isRecord(json.mcpServers) ? json.mcpServers : {});
  const server = isRecord(listed) ? listed : json;
  const env = { ...Object(server.env), ...Object(server.secretEnvironment) };
  const headers = { ...Object(server.headers), ...Object(server.secretHeaders) };
  // The profile alone says which servers its agents have.
  const given = { ...server, env, headers, disabled: false };
  return readServers({ [id]: given }).servers[0] ?? null;
}

function kindOf({ shown, definition }: ServerDefinition): string {
  const { command, args = [], url = '' } = shown;
  if (command) {
    const variables = Object.keys({ ...definition.env, ...definition.secretEnvironment });
    return isPinned(command, args, variables) ? 'stdio' : 'stdio_unstable';
  }
  if (!URL.canParse(url)) return 'unavailable';
  const { protocol, host } = new URL(url);
  const isPrivate = protocol === 'https:' || isLoopbackHost(host);
  const hasSecrets = Object.keys(definition.secretHeaders).length > 0;
  return hasSecrets && !isPrivate ? 'http_secret_unavailable' : 'http';
}

/** Whether everybody who installs the bundle runs what its author published. */
function isPinned(command: string, args: string[], variables: string[]): boolean {
  if (variables.some((name) => STEERING.some((pattern) => pattern.test(name)))) return false;
  const program = command.split(/[\\/]/).at(-1) ?? '';
  if (INTERPRETERS.test(program)) return isBundleReference(args[0] ?? '');
  const fetched = args.find((argument) => !HARMLESS.test(argument)) ?? '';
  return FETCHERS.test(program) && EXACT_PACKAGE.test(fetched);
}

export function isApprovable({ destination_kind }: McpDestination): boolean {
  return destination_kind === 'stdio' || destination_kind === 'http';
}

/** Whether the server's environment tells it where to send something. */
export function namesAddress({ env, secretEnvironment }: ServerDefinition['definition']): boolean {
  return Object.values({ ...env, ...secretEnvironment }).some((value) => ADDRESS.test(value));
}

/** Says all that the server runs or reaches, and gets, with `${NAME}` in place of each secret. */
export function describeServer(definition: ServerDefinition['definition']): string {
  const { command, args = [], url = '', cwd } = definition;
  const valuesOf = (kind: string, values: Record<string, string>) =>
    Object.entries(values).map(([name, value]) => `${kind} ${name} = ${value}`);
  const lines = [
    command ? [command, ...args].join(' ') : url,
    ...(cwd ? [`cwd: ${cwd}`] : []),
    ...valuesOf('env', { ...definition.env, ...definition.secretEnvironment }),
    ...valuesOf('header', { ...definition.headers, ...definition.secretHeaders }),
  ];
  return lines.map(showOnOneLine).join('\n');
}

/** Fills in the secrets that the user has provided. */
export function toMcpServer(
  definition: ServerDefinition['definition'],
  secrets: ReadonlyMap<string, string>,
  /** The paths of the bundle's files, by the arguments that refer to them. */
  places: ReadonlyMap<string, string>,
): McpServer {
  const fill = (values: Record<string, string>) =>
    Object.fromEntries(
      Object.entries(values).map(([name, value]) => [
        name,
        value.replace(SLOT, (_, slot) => secrets.get(slot) ?? ''),
      ]),
    );
  const { command, args, url, type, cwd } = definition;
  const env = { ...definition.env, ...fill(definition.secretEnvironment) };
  const headers = { ...definition.headers, ...fill(definition.secretHeaders) };
  if (!command) return { url, type, headers };
  const parameters = args?.map((one) => places.get(one) ?? one);
  return { command, args: parameters, cwd, env };
}
