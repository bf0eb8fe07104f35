/*
 * Works out what a Space would get from a plugin, without storing anything itself. `reviewPlugin`
 * gathers skills and MCP servers from the files, puts them into `converted` under their paths in
 * the profile, and lists the remaining files as left out. Most problems it detects itself are
 * collected as diagnostics instead of thrown, so that one review can name several. The result
 * pairs the review, meant for the page, with the contents and definitions that a conversion needs.
 */
import type {
  AgentPluginReview,
  PluginMetadata,
  PluginNotice,
  SkippedItem,
} from '#api/agent-plugins.ts';
import { decodeText } from '#api/decode-text.ts';
import { isRecord } from '#api/json.ts';
import { parseSkillMarkdown } from '#api/skill-markdown.ts';
import { isAssetPath } from '../../bundles/manifest.ts';
import { say } from '../../texts/index.ts';
import { findSkillPackages, isMainFile } from '../library/find-skills.ts';
import type { AssetFile } from '../profiles/profile-assets.ts';
import { digestOf, type PluginFile, type PluginFiles, treeDigest } from './plugin-files.ts';
import { type FoundServers, readServers } from './plugin-servers.ts';

export interface ReviewedPlugin {
  review: AgentPluginReview;
  /** The files for the Space's profile, by their paths in it. */
  converted: Map<string, AssetFile>;
  /**
   * These carry the definitions and secret slots, whereas the review has only the `shown` part of
   * each server.
   */
  servers: FoundServers['servers'];
}

/** Describes what a plugin contains and what importing it would do. */
export async function reviewPlugin({
  files,
  manifest,
  others,
}: PluginFiles): Promise<ReviewedPlugin> {
  // Holds errors only, because the plugin counts as convertible exactly when this list is empty.
  // Notices that don't prevent a conversion are added when the review is put together.
  const diagnostics: PluginNotice[] = [];
  const fail = (code: string, message: string, logical_path?: string) =>
    diagnostics.push({ code, severity: 'error', message, logical_path });
  const json = (file: PluginFile): Record<string, unknown> => {
    try {
      const value = JSON.parse(decodeText(file.content));
      if (isRecord(value)) return value;
    } catch {
      // Reported below, like any other text that isn't a record.
    }
    fail('invalid_json', say('This file is no JSON object.'), file.path);
    // An empty record lets the review go on, so a broken manifest still yields the list of skills
    // and servers.
    return {};
  };

  const described = manifest ? json(manifest) : {};
  if (!manifest) fail('manifest_missing', say('There is no plugin.json.'));
  const { packages, skipped } = await findSkills(files);
  // The pattern covers the whole path, so only a file at the top of the plugin counts, with or
  // without the dot. If both exist, the one that comes first in `files` is used.
  const listed = files.find(({ path }) => /^\.?mcp\.json$/.test(path));
  const inFile = listed ? json(listed) : {};
  // The file may list its servers under `mcpServers` or directly. Those in the manifest are spread
  // last, so they win over servers of the same name in the file.
  const found = readServers({
    ...Object(inFile.mcpServers ?? inFile),
    ...(isRecord(described.mcpServers) && described.mcpServers),
  });

  const converted = new Map<string, AssetFile>();
  for (const { folderName, files: own } of packages) {
    for (const { path, isExecutable, read } of own) {
      converted.set(`skills/${folderName}/${path}`, { content: await read(), isExecutable });
    }
  }
  for (const { shown, definition } of found.servers) {
    // The spacing and the final line break are part of the content, so changing them changes the
    // digest of the converted files, and reviews made before no longer match.
    const content = Buffer.from(`${JSON.stringify(definition, null, 2)}\n`);
    converted.set(`mcp/${shown.id}.json`, { content, isExecutable: false });
  }
  // Checks only what would be imported. A forbidden name among the files that are left out doesn't
  // prevent the conversion.
  for (const path of converted.keys()) {
    if (isAssetPath(path)) continue;
    const text = 'Not every computer allows this name for a file: {path}';
    fail('forbidden_name', say(text, { path }), path);
  }
  // Without a manifest there is an error already, so this one isn't added to it.
  if (manifest && converted.size === 0) {
    fail(
      'nothing_to_convert',
      say('It has neither skills nor MCP servers that a Space could use.'),
    );
  }

  // Skipped skills count as handled here, because the review reports them with their own reason.
  const leftOut = findLeftOut(files, ({ path }) => {
    const isReported = skipped.some(({ logical_path }) => logical_path === path);
    const isSkill = packages.some(({ folder }) => path.startsWith(folder));
    return isSkill || isReported || path === manifest?.path || path === listed?.path;
  });

  const content = {
    schema_version: String(described.schemaVersion ?? described.schema_version ?? '1'),
    metadata: readMetadata(described),
    source_tree_digest: treeDigest(files),
    converted_tree_digest: treeDigest(
      [...converted].map(([path, { content }]) => ({ path, digest: digestOf(content) })),
    ),
    convertible: diagnostics.length === 0,
    skills: packages.map(({ folderName: id, name, description }) => ({ id, name, description })),
    skipped_skills: skipped,
    mcp_servers: found.servers.map(({ shown }) => shown),
    skipped_mcp_servers: found.skipped,
    credential_requirements: found.requirements,
    warnings: found.servers.flatMap(({ shown: { name, command } }) =>
      command
        ? {
            code: 'runs_command',
            severity: 'warning',
            message: say(
              'The MCP server {name} runs a command on the computer of whoever uses it.',
              { name },
            ),
          }
        : [],
    ),
    diagnostics: [
      ...diagnostics,
      ...others.map((logical_path) => ({
        code: 'other_plugin',
        severity: 'info',
        message: say("This is another plugin. It isn't imported with this one."),
        logical_path,
      })),
      ...leftOut,
    ],
    files: files.map(({ path, content: { length }, digest }) => ({
      logical_path: path,
      size_bytes: length,
      content_digest: digest,
    })),
  };
  // The texts depend on the language, so the digest leaves them out.
  const { source_tree_digest, converted_tree_digest } = content;
  // Covers both what was read and what was made of it, so a review also becomes outdated when the
  // same plugin is converted to different contents.
  const review_digest = digestOf(source_tree_digest + converted_tree_digest);
  const review = { ...content, review_digest };
  return { review, converted, servers: found.servers };
}

async function findSkills(files: PluginFile[]) {
  const packages = await findSkillPackages(
    files.map(({ path, content, isExecutable, isLink }) => ({
      path,
      size: content.length,
      isExecutable,
      isLink,
      read: async () => content,
    })),
  );
  // Finds the main files of skills that can't be parsed, in whichever folder they are, and gives
  // the reason for each.
  const skipped = files.flatMap(({ path, content }): SkippedItem[] => {
    const isSkill = isMainFile(path.split('/').at(-1) ?? '');
    if (!isSkill || parseSkillMarkdown(decodeText(content))) return [];
    const reason = say('It has no name or no description.');
    return [{ logical_path: path, reason_code: 'invalid_skill', reason }];
  });
  return { packages, skipped };
}

/** Lists what a profile has no place for, such as commands. Unused folders are listed as a whole. */
function findLeftOut(
  files: PluginFile[],
  isTakenOver: (file: PluginFile) => boolean,
): PluginNotice[] {
  const topOf = ({ path }: PluginFile) => path.split('/')[0] ?? '';
  // With `skills/tea/SKILL.md` taken over, `skills` is used, so `skills/README.md` is listed by
  // its path. `commands/a.md` and `commands/b.md` both shorten to `commands`, and the set below
  // merges them.
  const used = new Set(files.filter(isTakenOver).map(topOf));
  const places = files
    .filter((file) => !isTakenOver(file))
    .map((file) => (used.has(topOf(file)) ? file.path : topOf(file)));
  return [...new Set(places)].map((logical_path) => ({
    code: 'left_out',
    severity: 'info',
    message: say("This is left out. A Space's profile has no place for it."),
    logical_path,
  }));
}

function readMetadata(manifest: Record<string, unknown>): PluginMetadata {
  // Values that aren't text, or are blank, count as missing. Other text is kept with the spaces
  // around it.
  const text = (value: unknown) => (typeof value === 'string' && value.trim() ? value : undefined);
  const { author } = manifest;
  // An author may be a record or just a name: "Ann" becomes `{ name: 'Ann' }`.
  const person = isRecord(author) ? author : { name: author };
  const { name, email, url } = {
    name: text(person.name),
    email: text(person.email),
    url: text(person.url),
  };
  // A missing name becomes an empty text, for which `toConfiguration` has a substitute. The author
  // is omitted if none of its three fields has a value.
  return {
    name: text(manifest.name) ?? '',
    version: text(manifest.version),
    description: text(manifest.description),
    ...((name || email || url) && { author: { name, email, url } }),
  };
}
