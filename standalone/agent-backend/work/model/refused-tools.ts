import { say } from '../../../texts/index.ts';
import { ModelFailed } from './failures.ts';
import type { Answer, Model, Question } from './model.ts';

/** Until the backend restarts, each with its service and model: others may accept it. */
const refused = new Set<string>();

/**
 * Leaves out a connector's tool that the service refuses. Otherwise it would refuse every question, even
 * those that have nothing to do with the connector. `tell` receives what the user should know.
 */
export function withoutRefusedTools(model: Model, tell: (notice: string) => void): Model {
  async function ask(question: Question): Promise<Answer> {
    const keyOf = (name: string) =>
      JSON.stringify([model.service, model.name, name, question.tools[name]?.schema]);
    const accepted = Object.entries(question.tools).filter(([name]) => !refused.has(keyOf(name)));
    const tools = Object.fromEntries(accepted);
    try {
      return await model.ask({ ...question, tools });
    } catch (error) {
      if (!(error instanceof ModelFailed) || error.refused !== 'question') throw error;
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

/** Some services name the tool in their refusal, others only its place in the list. */
function findTool(reason: string, offered: string[]): string | undefined {
  const [, place] =
    /function_?declarations\[(\d+)\]/i.exec(reason) ?? /\btools[.[](\d+)/.exec(reason) ?? [];
  const name = place
    ? offered[Number(place)]
    : offered.find((one) => /schema|parameters/i.test(reason) && reason.includes(`'${one}'`));
  // Without its own tools, an agent could do nothing.
  return name?.includes('__') ? name : undefined;
}
