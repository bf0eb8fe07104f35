import { say } from '../../../texts/index.ts';
import { fitTools, lengthOf } from '../tools/room-for-tools.ts';
import type { Tool } from '../tools/tool.ts';
import { shareOf } from './context-window.ts';
import { type Quirks, quirksOf, remember } from './learned-from-refusals.ts';
import type { Answer, Model, Question } from './model.ts';
import { ModelFailed } from './model-failed.ts';

/** The refused tools until the backend restarts, each with its service and model: others may accept it. */
const refused = new Set<string>();
/** What users know of tools that there is no room for, each with the id of the model. */
const told = new Set<string>();

/**
 * Leaves out connectors' tools that the service refuses, because it can't read them or because there are too many.
 * Otherwise it would refuse every question, even those that have nothing to do with the connectors. `tell` receives
 * what the user should know.
 */
export function withoutRefusedTools(model: Model, tell: (notice: string) => void): Model {
  async function ask(question: Question): Promise<Answer> {
    const keyOf = (name: string) =>
      JSON.stringify([model.service, model.name, name, question.tools[name]?.schema]);
    const accepted = Object.entries(question.tools).filter(([name]) => !refused.has(keyOf(name)));
    const tools = fitOthers(Object.fromEntries(accepted), quirksOf(model.id), (notice) => {
      const key = JSON.stringify([model.id, notice]);
      if (!told.has(key)) tell(notice);
      told.add(key);
    });
    try {
      return await model.ask({ ...question, tools });
    } catch (error) {
      if (!(error instanceof ModelFailed) || !error.refused) throw error;
      const mostTools = limitOfTools(error.reason, Object.keys(tools));
      if (mostTools) {
        remember(model.id, { mostTools });
        return ask(question);
      }
      if (error.refused === 'length') throw error;
      const name = findTool(error.reason, Object.keys(tools));
      if (!name) throw error;
      refused.add(keyOf(name));
      const reason = error.reason.replace(/([^.。])$/, '$1.');
      tell(say('{reason} The agents go on without the tool {name}.', { reason, name }));
      return ask(question);
    }
  }
  return { ...model, ask };
}

/** Quelix's own tools count, but are never left out: without them, an agent could do nothing. */
function fitOthers(
  tools: Record<string, Tool>,
  { mostTools = Number.POSITIVE_INFINITY, contextWindow }: Quirks,
  tell: (notice: string) => void,
): Record<string, Tool> {
  if (mostTools === Number.POSITIVE_INFINITY && !contextWindow) return tools;
  const own = Object.entries(tools).filter(([name]) => !isOfConnector(name));
  const others = new Map<string, Record<string, Tool>>();
  for (const [name, tool] of Object.entries(tools)) {
    if (!isOfConnector(name)) continue;
    const connector = tool.label?.({}).kit ?? name.replace(/__.*/, '');
    others.set(connector, { ...others.get(connector), [name]: tool });
  }
  const room = {
    count: Math.max(0, mostTools - own.length),
    tokens: shareOf(contextWindow ?? null),
  };
  return { ...Object.fromEntries(own), ...fitTools(others, room, { tell }) };
}

/** Returns how many tools the service takes, if it says that there are too many and some can be left out. */
function limitOfTools(reason: string, offered: string[]): number | undefined {
  const isAboutNumber = /\b(tools?|functions?)\b/i.test(reason) && !/token/i.test(reason);
  if (!isAboutNumber || !/max|most|many|limit|exceed|too long/i.test(reason)) return undefined;
  const own = offered.filter((name) => !isOfConnector(name)).length;
  const numbers = (reason.match(/\d+/g) ?? []).map(Number);
  const possible = numbers.filter((number) => number >= own && number < offered.length);
  return possible.length > 0 ? Math.max(...possible) : undefined;
}

/** Returns how many tokens the connectors' tools have together. */
export function lengthOfOthers(tools: Record<string, Tool>): number {
  return Object.entries(tools).reduce(
    (sum, [name, tool]) => (isOfConnector(name) ? sum + lengthOf(name, tool) : sum),
    0,
  );
}

function isOfConnector(name: string): boolean {
  return name.includes('__');
}

/** Some services name the tool in their refusal, others only its place in the list. */
function findTool(reason: string, offered: string[]): string | undefined {
  const [, place] =
    /function_?declarations\[(\d+)\]/i.exec(reason) ?? /\btools[.[](\d+)/.exec(reason) ?? [];
  const name = place
    ? offered[Number(place)]
    : offered.find((one) => /schema|parameters/i.test(reason) && reason.includes(`'${one}'`));
  return name && isOfConnector(name) ? name : undefined;
}
