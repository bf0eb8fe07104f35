/*
 * Decides which files of a profile stay on this computer, and words the warnings about them. Files
 * are judged by path first and by content second; server definitions are then searched for
 * secrets. A definition can be withheld without a warning, when the author has already chosen a
 * replacement in which no secret is found.
 */
import {
  type BundleAsset,
  type BundleReview,
  isBundleReference,
  stripBundleScheme,
} from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import {
  containsPrivateKey,
  type FoundSecret,
  secretsIn,
} from '../../bundles/server-definitions.ts';
import { say } from '../../texts/index.ts';

/** The names of files that usually contain keys or passwords. */
const KEY_FILES = [
  /^id_(rsa|dsa|ecdsa|ed25519)([-_][^.]*)?$/i,
  /\.(pem|key|p8|ppk|p12|pfx|jks|keystore|kdbx)$/i,
  /(^|[-_.])(credentials?|secrets?|service[-_]?account([-_]key)?)(\.(json|ya?ml|toml|ini|txt|csv))?$/i,
  /^client_secret.*\.json$/i,
  /(?<!example|sample|template)\.env(\.(?!example|sample|template)\w+)?$/i,
];
/**
 * The repetition takes off several endings at once: "id_rsa.old.bak" becomes "id_rsa".
 */
const COPY_ENDING = /(\.(bak|old|orig|backup|copy)|~)+$/i;
/** Systems and browsers put this before the ending of a second file. */
const COPY_MARK = / (\(\d+\)|(- )?copy( \d+)?)(?=(\.\w+)?$)/i;

interface Withheld {
  paths: Set<string>;
  warnings: BundleReview['warnings'];
}

/**
 * Finds the files that must not be published as they are: hidden ones, keys, and definitions with
 * secrets.
 */
export async function findWithheld(
  { spec }: WorkspaceConfiguration,
  files: BundleAsset[],
  readFile: (path: string) => Promise<Uint8Array | null>,
  /** Reads what the author has chosen in its place, or else the same. */
  readChosen: (path: string) => Promise<Uint8Array | null>,
): Promise<Withheld> {
  const hidden: string[] = [];
  for (const { logical_path: path } of files) {
    // True stands for a path that is enough to withhold the file, which then isn't read at all. A
    // file that can't be found gives null and isn't listed.
    const content = isHiddenOrKey(path) || (await readFile(path));
    if (content === true || (content && containsPrivateKey(content))) hidden.push(path);
  }
  const paths = new Set(hidden);
  const warnings: Withheld['warnings'] = [];
  if (hidden.length > 0) {
    const text =
      'These files stay on this computer, because they are hidden or contain keys: {list}';
    warnings.push({ code: 'hidden_files', message: say(text, { list: namesOf(hidden) }) });
  }
  for (const { definition } of spec.mcpServers) {
    const path = stripBundleScheme(definition);
    // A definition that is only named has no file in the bundle, so it is skipped before anything
    // is read.
    if (!isBundleReference(definition) || findSecrets(await readFile(path)).length === 0) continue;
    // Added before the replacement is examined: the stored file contains a secret and stays
    // withheld, whatever was chosen instead.
    paths.add(path);
    const secrets = findSecrets(await readChosen(path));
    if (secrets.length === 0) continue;
    warnings.push({ code: 'secret_in_definition', message: secretsMessage(path, secrets) });
  }
  return { paths, warnings };
}

/**
 * A missing file and one that is no JSON object both count as having no secrets.
 */
function findSecrets(definition: Uint8Array | null): FoundSecret[] {
  return (definition && secretsIn(definition)) ?? [];
}

/**
 * Needs at least one secret, as the placeholder is built from the first: the slot API_KEY becomes
 * ${API_KEY}. The places of the others are listed, too.
 */
export function secretsMessage(path: string, secrets: FoundSecret[]): string {
  return say(
    '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.',
    {
      path,
      places: secrets.map(({ place }) => place).join(', '),
      placeholder: secrets.map(({ slot }) => `\${${slot}}`)[0],
    },
  );
}

function isHiddenOrKey(path: string): boolean {
  // The order matters. "server (1).pem.bak" first loses ".bak", then " (1)", and "server.pem"
  // matches as a key. With ".bak" still there, the copy mark would be followed by two endings and
  // not be found.
  const name = path.split('/').at(-1)?.replace(COPY_ENDING, '').replace(COPY_MARK, '') ?? '';
  return /(^|\/)\./.test(path) || KEY_FILES.some((pattern) => pattern.test(name));
}

/** Names a hidden folder in place of its files, unless it has only one. */
function namesOf(paths: string[]): string {
  const groups = new Map<string, string[]>();
  for (const path of paths) {
    // Finds the outermost hidden folder, or else takes the path itself. For "a/.cache/x",
    // "a/.cache/y" and ".env", the result is "a/.cache/, .env".
    const folder = /^(?:[^./][^/]*\/)*\.[^/]*\//.exec(path)?.[0] ?? path;
    const group = groups.get(folder);
    if (group) group.push(path);
    else groups.set(folder, [path]);
  }
  const names = [...groups].map(([folder, files]) => (files.length > 1 ? folder : files[0]));
  return names.join(', ');
}
