import type { SkillSummary } from '#api/skills.ts';
import type { LongTexts } from '../tools/long-results.ts';
import { changeTools, type Tool } from '../tools/tool.ts';
import { quirksOf } from './learned-from-refusals.ts';
import type { Model } from './model.ts';

/** How many tokens a model takes at once. Null if only its service knows, which usually takes many. */
export type ContextWindow = number | null;

export async function findContextWindow(model: Model, signal: AbortSignal): Promise<ContextWindow> {
  return (
    (await model.ownServer?.findContextWindow(signal)) ?? quirksOf(model.id).contextWindow ?? null
  );
}

/** Models with a smaller one forget most of a long task. */
export const SMALL_WINDOW = 16_000;
/** What a single result, all notes, skills or connectors may take of it. */
const SHARE = 0.25;
/** Fewer than usual, because some languages need more tokens. */
export const CHARACTERS_PER_TOKEN = 3;

/** Returns how many tokens one of these may have. */
export function shareOf(contextWindow: ContextWindow): number {
  return contextWindow === null ? Number.POSITIVE_INFINITY : contextWindow * SHARE;
}

/** Shortens the descriptions of hundreds of skills, so that the agent can still find each of them. */
export function fitSkills(skills: SkillSummary[], contextWindow: ContextWindow): SkillSummary[] {
  const most = shareOf(contextWindow) * CHARACTERS_PER_TOKEN;
  const lengthOf = (one: SkillSummary) => one.name.length + one.skillDirName.length;
  const names = skills.reduce((sum, one) => sum + lengthOf(one), 0);
  const all = skills.reduce((sum, { description }) => sum + description.length, names);
  if (all <= most) return skills;
  const longest = Math.max(0, Math.floor((most - names) / skills.length));
  return skills.map((one) =>
    one.description.length > longest
      ? { ...one, description: `${one.description.slice(0, longest)}…` }
      : one,
  );
}

/**
 * Tells tools how long their results may be for a model with a small context window, and shortens those
 * of tools that don't heed it. `longTexts` keeps the whole.
 */
export function fitResults(
  tools: Record<string, Tool>,
  contextWindow: ContextWindow,
  longTexts: LongTexts,
): Record<string, Tool> {
  if (contextWindow === null) return tools;
  const longest = Math.floor(shareOf(contextWindow) * CHARACTERS_PER_TOKEN);
  const shorten = (text: string) =>
    text.length > longest ? longTexts.beginningOf(text, longest) : text;
  return changeTools(tools, (tool) => ({
    async use(input, how) {
      const result = await tool.use(input, { ...how, longest });
      if (typeof result === 'string') return shorten(result);
      return { ...result, text: await shorten(result.text) };
    },
  }));
}
