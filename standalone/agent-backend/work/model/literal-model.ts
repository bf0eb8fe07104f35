/*
 * Answers without a model by matching run and open phrases in the user's message and turning them
 * into tool calls. Each ask makes one step: it counts the results since the last user message,
 * calls the tool for the action at that position, and answers once no action is left. Nothing is
 * remembered between asks, so progress depends on the messages that are passed in. Where a
 * planning tool exists, the actions become one plan instead.
 */
import { randomUUID } from 'node:crypto';
import type { ModelMessage } from 'ai';
import { say } from '../../../texts/index.ts';
import { type Answer, type Model, ModelFailed } from './model.ts';

/**
 * The first group holds a command, the second an address, and one match fills just one of them.
 * matchAll needs the global flag and would throw without it.
 */
const ACTION =
  /\b(?:run|execute)\s+`([^`]+)`|\b(?:open|visit|go to|show)\s+<?(https?:\/\/[^\s<>"')]+)/gi;
interface Action {
  words: string;
  name: 'run_command' | 'open_page';
  input: object;
}

/**
 * Stands in when no model is connected. It runs the commands and opens the pages that the user's
 * message names literally, and answers with their results. Returns null if the message names none
 * or is about something else.
 */
export function literalModel(question: string): Model | null {
  const begins = question
    .trim()
    .replace(/^(?:please|now|then)[\s,]+/i, '')
    .search(ACTION);
  if (begins !== 0) return null;
  return {
    name: 'Quelix without a model',
    async ask({ task, tools, messages }) {
      const noModel = say(
        'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.',
      );
      const begun = messages.findLastIndex(({ role }) => role === 'user');
      // The number of these results is also the index of the next action: after two results,
      // actions[2] is due.
      const results = messages.slice(begun).flatMap(resultsOf);
      const actions = actionsIn(task);
      if (tools.make_plan) {
        return results[0] === undefined
          ? call('make_plan', { title: task.slice(0, 60), tasks: actions.map(planned) })
          : answer(`${results.join('\n\n')}\n\n${noModel}`);
      }
      const action = actions[results.length];
      if (action && !tools[action.name])
        throw new ModelFailed(
          say(
            'There is no browser that could open a page here. The desktop application brings one for its agents.',
          ),
        );
      if (action) return call(action.name, action.input);
      const said = results.map((result, index) =>
        actions.length > 1 ? `**${actions[index]?.words}**\n\n${fenced(result)}` : fenced(result),
      );
      return answer([...said, ...(tools.update_todos ? [noModel] : [])].join('\n\n'));
    },
  };
}

function actionsIn(text: string): Action[] {
  return [...text.matchAll(ACTION)].map(([words, command, url]) =>
    command
      ? { words, name: 'run_command', input: { command } }
      : { words, name: 'open_page', input: { url } },
  );
}

/** Each step follows the previous one, in the message's order. */
function planned({ words, name }: Action, index: number) {
  // Ids count from 1, so the index of a step equals the id of the one before: the second step gets
  // id 2 and depends on 1.
  return {
    id: String(index + 1),
    content: words,
    agent: name === 'open_page' ? 'browser_agent' : 'developer_agent',
    depends_on: index > 0 ? [String(index)] : [],
  };
}

function resultsOf({ role, content }: ModelMessage): string[] {
  if (role !== 'tool') return [];
  return content.flatMap((part) =>
    part.type === 'tool-result' && part.output.type === 'text' ? [part.output.value] : [],
  );
}

function call(name: string, input: object): Answer {
  // The message and the list of calls must share this id, so that a result can be matched to its
  // call.
  const toolCallId = randomUUID();
  return {
    message: {
      role: 'assistant',
      content: [{ type: 'tool-call', toolCallId, toolName: name, input }],
    },
    text: '',
    calls: [{ id: toolCallId, name, input }],
    tokens: 0,
  };
}

function answer(text: string): Answer {
  return { message: { role: 'assistant', content: text }, text, calls: [], tokens: 0 };
}

/** The refs in a page are only useful to agents. */
function fenced(result: string): string {
  const text = result.replace(/^\[e\d+\] \w+ /gm, '');
  // The fence must be longer than any run of backticks within the text, or the block would end
  // early. It has at least three; a text with three gets four.
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map((ticks) => ticks.length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}\n${text}\n${fence}`;
}
