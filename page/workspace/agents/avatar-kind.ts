/*
 * Decides which avatar an agent gets, from its type, name, model and seed. Built-in agents are
 * looked for first, then subagents, and whatever is left becomes `single` or `custom`. Saving a
 * worker relies on this too: a name that gives anything but `custom` is refused as taken.
 */
import { normalizeToolToken } from '#page/run-engine/chat/index.ts';

/** Avatars for subagents; the same seed always gets the same one. */
const SUBAGENT_AVATAR_IDS = [
  'subagent-nusk',
  'subagent-tirrel',
  'subagent-gavoth',
  'subagent-orbel',
  'subagent-quenna',
  'subagent-sipro',
] as const;

export type AgentAvatarId =
  | (typeof SUBAGENT_AVATAR_IDS)[number]
  | 'single'
  | 'developer'
  | 'browser'
  | 'document'
  | 'multi-modal'
  | 'social-media'
  | 'gemini'
  | 'custom';

export interface AgentIdentity {
  agentType?: string;
  agentName?: string;
  /** The subagent's model. */
  provider?: string;
  model?: string;
  avatarSeed?: string;
}

/**
 * Compared with the output of `normalizeToolToken`, so the names must be written in that form. The
 * first matching row wins, by type or by name.
 */
const BUILT_IN: [avatar: AgentAvatarId, ...names: string[]][] = [
  ['single', 'singleagent', 'zarnoagent'],
  ['developer', 'developeragent', 'terminalagent'],
  ['browser', 'browseragent'],
  ['document', 'documentagent'],
  ['multi-modal', 'multimodalagent'],
  ['social-media', 'socialmediaagent'],
];

export function resolveAgentAvatarKind(agent: AgentIdentity): AgentAvatarId {
  const { agentType, agentName, provider = '', model = '', avatarSeed } = agent;
  const type = normalizeToolToken(agentType);
  const name = normalizeToolToken(agentName);
  const [builtIn] =
    BUILT_IN.find(([, ...names]) => names.includes(type) || names.includes(name)) ?? [];
  if (builtIn) return builtIn;
  if (type === 'subagent') {
    if (normalizeToolToken(`${provider} ${model}`).includes('gemini')) return 'gemini';
    // `||` skips empty strings as well, and `type` is 'subagent' here, so the seed is never empty.
    return subagentAvatar(avatarSeed || agentName || agentType || type);
  }
  return type === 'agent' && (name === '' || name === 'agent') ? 'single' : 'custom';
}

/**
 * Adds up the character codes modulo 6. For 'ab': 97 % 6 = 1, then (1 + 98) % 6 = 3, which is
 * 'subagent-orbel'. Reordering or extending the list gives existing seeds other avatars.
 */
function subagentAvatar(seed: string): AgentAvatarId {
  const count = SUBAGENT_AVATAR_IDS.length;
  const index = [...seed].reduce((sum, character) => (sum + character.charCodeAt(0)) % count, 0);
  return SUBAGENT_AVATAR_IDS[index] ?? SUBAGENT_AVATAR_IDS[0];
}
