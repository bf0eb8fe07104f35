/*
 * Turns a Space's profile into what the agents of one run get: instructions, skills, servers,
 * variables and readable places. `openProfile` reads the configuration and the stored values once,
 * and the methods that it returns share them. Those methods pick what belongs to the given agent,
 * by role for instructions and by assignment for skills and servers. Asset files are read only
 * when a method is called.
 */
import { basename, dirname } from 'node:path';
import type { ChatRunRequest, McpServer } from '#api/backend.ts';
import { decodeText } from '#api/decode-text.ts';
import { parseSkillMarkdown } from '#api/skill-markdown.ts';
import type { SkillSummary } from '#api/skills.ts';
import { isBundleReference } from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { type Proposals, type StoredProposal, skillAction } from '../bundles/proposals.ts';
import type { Configurations } from './configurations.ts';
import type { ProfileAssets } from './profile-assets.ts';
import { createProfileServers, type ServerQuestions } from './profile-servers.ts';
import type { Secrets } from './secrets.ts';

/** Stands for all agents, for tasks without a team. */
export const everybody = Symbol('everybody');
/** The agent's name in the run, or `everybody`. */
export type Assignee = string | typeof everybody;

interface ProfileMember {
  name: string;
  description: string;
}

/** What a Space's profile provides for the agents of a run. */
export interface ProfileAtWork {
  /** The profile's own agents. */
  members: ProfileMember[];
  /** May be empty. */
  instructionsOf(agent: Assignee): Promise<string>;
  skillsOf(agent: Assignee): Promise<SkillSummary[]>;
  serversOf(agent: Assignee, user: ServerQuestions): Promise<Record<string, McpServer>>;
  /** Files and folders that the agents may read without asking. */
  readable: string[];
  /** Environment variables for the agents' commands. */
  variables: Record<string, string>;
  /** Texts that must never appear in the agents' results. */
  secrets: string[];
}

interface ProfilePlaces {
  configurations: Configurations;
  proposals: Proposals;
  assets: ProfileAssets;
  secrets: Secrets;
}

export async function openProfile(
  { space_id = '' }: ChatRunRequest,
  { configurations, proposals, assets, secrets }: ProfilePlaces,
): Promise<ProfileAtWork> {
  const { document, persisted } = configurations.draft(space_id);
  const { spec } = document;
  // Without a saved profile there is no installation to consult, so stored values, bindings and
  // approvals all stay out of the run.
  const proposal = persisted && space_id ? proposals.ofSpace(space_id) : undefined;
  const values = await readValues(proposal, proposals, secrets);
  const builtInRoles = { coordinator_agent: 'coordinator' } as Record<string, string>;
  // Bindings without a path are left out, such as those that only record an approval, which
  // `mayUse` looks for.
  const slots = (proposal?.bindings ?? []).flatMap(({ slot_id, local_path }) =>
    local_path ? [{ slot_id, local_path }] : [],
  );

  const agentOf = (name: Assignee) => spec.agents.find(({ id }) => id === name);
  // The profile's own agents win over the built-in names. If it doesn't define
  // `coordinator_agent`, that name gets the role `coordinator`, and other unknown names get
  // `worker`. `String` is needed because `everybody` is a symbol, which can't be an index of this
  // record.
  const roleOf = (name: Assignee) => agentOf(name)?.role ?? builtInRoles[String(name)] ?? 'worker';
  // What is assigned to no one isn't given to `everybody` either.
  const isFor = (name: Assignee, assignTo: string[]) =>
    name === everybody ? assignTo.length > 0 : assignTo.includes(String(name));
  // Gives an empty text for a missing file or a reference of another kind, which `instructionsOf`
  // then filters out.
  const readText = async (reference: string) => {
    const content = isBundleReference(reference) && (await assets.read(space_id, reference));
    return content ? decodeText(content).trim() : '';
  };
  // A variable without a stored value is left out, not set to an empty text.
  const variables = (spec.environment?.variables ?? []).flatMap(({ name }) => {
    const value = values.get(`environment:${name}`);
    return value === undefined ? [] : [[name, value] as const];
  });
  // Lists the exceptions, so that values count as secret by default. If `CITY` isn't sensitive but
  // `TOKEN` is, only `environment:CITY` gets in here. `TOKEN` and the secrets of MCP servers then
  // end up in `secrets`.
  const open = new Set(
    (spec.environment?.variables ?? [])
      .filter(({ sensitive }) => !sensitive)
      .map(({ name }) => `environment:${name}`),
  );
  const startServers = createProfileServers({
    spaceId: space_id,
    proposal,
    proposals,
    assets,
    values,
  });

  // Without a Space, `readable` is empty: there is no asset folder to name, and no proposal that
  // could bind a path.
  return {
    members: spec.agents.map(({ id, role }) => ({
      name: id,
      description: describeMember(id, role, spec),
    })),
    readable: [
      ...(space_id ? [assets.folderOf(space_id)] : []),
      ...slots.map(({ local_path }) => local_path),
    ],
    variables: Object.fromEntries(variables),
    secrets: [...values].filter(([key]) => !open.has(key)).map(([, value]) => value),

    async instructionsOf(name) {
      const all = Object.entries(spec.instructions);
      // Instructions are keyed by role, so agents with the same role get the same ones.
      const own = name === everybody ? all : all.filter(([role]) => role === roleOf(name));
      const texts = await Promise.all(own.map(([, reference]) => readText(reference)));
      const context = await Promise.all(
        spec.context.map(async ({ id, kind, content = '', path = '', slot }) => {
          // Each kind gives something falsy if it has nothing to offer, and the filter below drops
          // it. An inline context `menu` with the content " Soup " becomes "menu: Soup", and one
          // with only spaces disappears.
          if (kind === 'inline') return content.trim() && `${id}: ${content.trim()}`;
          const bound = slots.find(({ slot_id }) => slot_id === slot);
          if (kind === 'local_path_slot') return bound && `${id}: the folder ${bound.local_path}`;
          // Agents get the place of the file, not its content.
          const file = kind === 'bundle_asset' && (await assets.find(space_id, path));
          return file && `${id}: the file ${file}`;
        }),
      );
      // Instructions come before context, both in the profile's order, since `Promise.all` keeps
      // it however long each file takes.
      return [...texts, ...context].filter(Boolean).join('\n\n');
    },

    async skillsOf(name) {
      const own = spec.skills.filter(
        ({ ref, assignTo }) => isFor(name, assignTo) && isBundleReference(ref),
      );
      // A profile that wasn't installed has no approvals to check, so its skills are all allowed.
      const allowed = own.filter(({ ref }) => !proposal || mayUse(proposal, skillAction(ref)));
      const found = await Promise.all(
        allowed.map(async ({ ref }): Promise<SkillSummary[]> => {
          // A skill whose file is missing or can't be parsed is left out without failing the
          // others. For a file at `skills/tea/SKILL.md`, `skillDirName` is `tea`.
          const path = await assets.find(space_id, ref);
          const skill = path && parseSkillMarkdown(await readText(ref));
          if (!path || !skill) return [];
          const { name: title, description } = skill;
          const skillDirName = basename(dirname(path));
          return [{ name: title, description, path, skillDirName, isExample: false }];
        }),
      );
      return found.flat();
    },

    // Only the assignment is checked here. `startServers` checks approvals and secrets, and asks
    // the user.
    serversOf: (name, user) =>
      startServers(
        spec.mcpServers.filter(({ assignTo }) => isFor(name, assignTo)),
        user,
      ),
  };
}

/** Returns the values by the keys of their requirements. */
async function readValues(
  proposal: StoredProposal | undefined,
  proposals: Proposals,
  secrets: Secrets,
): Promise<Map<string, string>> {
  const found = await Promise.all(
    (proposal?.values ?? []).map(async (value) => {
      const text = proposal && (await secrets.read(proposals.placeOf(proposal, value)));
      return [value.requirement_key, text] as const;
    }),
  );
  // Values that are null or empty get no entry, so a lookup gives `undefined` for them, which is
  // how callers recognize a missing value.
  return new Map(found.flatMap(([key, text]) => (text ? [[key, text]] : [])));
}

/** Only what was part of the installation needs approval, not what the user added later. */
function mayUse({ install_plan, bindings }: StoredProposal, action: string): boolean {
  // A binding whose `slot_id` is the action itself is the approval. An action in the plan without
  // such a binding is refused, and one outside the plan passes.
  return (
    !install_plan.script_actions.includes(action) ||
    bindings.some(({ slot_id }) => slot_id === action)
  );
}

function describeMember(
  id: string,
  role: string,
  { skills, mcpServers }: WorkspaceConfiguration['spec'],
): string {
  const isOwn = ({ assignTo }: { assignTo: string[] }) => assignTo.includes(id);
  const tools = [
    ...skills.filter(isOwn).map(({ ref }) => basename(ref.replace(/\/SKILL\.md$/i, ''))),
    ...mcpServers.filter(isOwn).map((server) => server.id),
  ];
  const known = tools.length > 0 ? `, who knows ${tools.join(', ')}` : '';
  return `the ${role} of this Space${known}. Prefer this agent for what it knows.`;
}
