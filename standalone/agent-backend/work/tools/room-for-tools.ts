import { say } from '../../../texts/index.ts';
import { countTokens } from '../../memory/notes.ts';
import { quoteBriefly } from './shorten.ts';
import type { Tool } from './tool.ts';

/** Of the tools that are left out. */
const MOST_NAMED = 10;

/** What a model has room for, of all connectors' tools together. */
export interface ToolRoom {
  tokens: number;
  count: number;
}

interface Listeners {
  /** Receives which connectors have more. */
  tell(notice: string): void;
  /** Receives a line for each of them that the agent should know. */
  explain?(line: string): void;
}

/**
 * Leaves out the last tools of connectors that have too many for the model. Those with few tools keep all of them.
 * `offered` are the tools of each connector.
 */
export function fitTools(
  offered: Map<string, Record<string, Tool>>,
  room: ToolRoom,
  { tell, explain }: Listeners,
): Record<string, Tool> {
  const groups = [...offered].map(([name, tools]) => ({ name, all: Object.entries(tools) }));
  const counts = shareOut(
    groups.map(({ all }) => all.length),
    room.count,
  );
  const tokens = shareOut(
    groups.map(({ all }) => all.reduce((sum, [name, tool]) => sum + lengthOf(name, tool), 0)),
    room.tokens,
  );
  const fitting = groups.flatMap(({ name, all }, index) => {
    let length = 0;
    const kept = all.slice(0, counts[index]).filter(([toolName, tool]) => {
      length += lengthOf(toolName, tool);
      return length <= (tokens[index] ?? 0);
    });
    const missing = all.slice(kept.length).map(([key, { label }]) => label?.({}).method ?? key);
    if (missing.length > 0) {
      explain?.(
        `- There is no room for more tools of ${name}: ${quoteBriefly(missing.join(', '))}`,
      );
      tell(sayWhatIsMissing(name, kept.length, missing));
    }
    return kept;
  });
  return Object.fromEntries(fitting);
}

function sayWhatIsMissing(name: string, count: number, missing: string[]): string {
  const names = missing.slice(0, MOST_NAMED).join(', ');
  return say(
    'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}',
    { name, count, names: missing.length > MOST_NAMED ? `${names}, …` : names },
  );
}

/** Whoever needs little gets it, and the others share the rest. */
function shareOut(needs: number[], room: number): number[] {
  const shares = needs.map(() => 0);
  let left = room;
  const smallestFirst = [...needs.entries()].sort(([, one], [, other]) => one - other);
  for (const [place, [index, need]] of smallestFirst.entries()) {
    const share = Math.min(need, Math.floor(left / (needs.length - place)));
    shares[index] = share;
    left -= share;
  }
  return shares;
}

/** Some servers have a megabyte of schemas, and they go out with every question. */
const lengths = new WeakMap<Tool, number>();

/** In tokens. */
export function lengthOf(name: string, tool: Tool): number {
  const known = lengths.get(tool);
  if (known !== undefined) return known;
  const length = countTokens(JSON.stringify([name, tool.description, tool.schema]));
  lengths.set(tool, length);
  return length;
}
