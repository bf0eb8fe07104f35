import { isRecord } from '#api/json.ts';
import { literalPattern } from '#api/literal-pattern.ts';
import { say } from '../../texts/index.ts';
import type { Entry } from './conversation-entry.ts';
import type { Model, ToolCall } from './model/model.ts';
import type { ModelFailed } from './model/model-failed.ts';
import { TooWeak, weakness } from './model/weak-model.ts';
import { parseLooseJson } from './tools/slips-in-json.ts';
import { isWindows } from './tools/terminal-environment.ts';
import { WRONG_ARGUMENTS } from './tools/tool.ts';

/** The result of a call that only repeats what is known. */
export const IN_CIRCLES = `Not run: you did the same again and again, with the same result. If you wait for something, run \`${isWindows ? 'ping -n 31 127.0.0.1 >nul' : 'sleep 30'}\` and then look again. Otherwise do something else, or answer.`;

/** Several calls in turn are a circle, too, but no more than these. */
const LONGEST_ROUND = 4;
/** How often an agent may make a call with the same result, and how often several in turn. */
const MOST_ROUNDS = { ofOne: 5, ofSeveral: 3 };
/** How often in a row it is told so, before its task fails. */
const MOST_REFUSALS = 5;
const MOST_REMEMBERED = LONGEST_ROUND * MOST_ROUNDS.ofSeveral + MOST_REFUSALS;
/** What says nothing about what a call does: words for the user, and names that models make up. */
const IGNORED: Record<string, string[]> = {
  run_command: ['purpose'],
  make_plan: ['id', 'depends_on'],
};
const WAIT =
  /\b(sleep|start-sleep( -\w+)?|timeout \/t) +\d[\d.]*\w*( \/nobreak)?|\bping -n \d+ \S+( *> *nul)?/i;

interface Step {
  key: string;
  found: string;
  isRefused: boolean;
  waits: boolean;
  looks: boolean;
}

/** Notices when an agent makes the same calls again and again, and learns nothing new. */
export class Circles {
  private steps: Step[] = [];

  forget(): void {
    this.steps = [];
  }

  add({ call, result, picture }: Extract<Entry, { result: string }>): void {
    const key = keyOf(call);
    const isRefused = result === IN_CIRCLES;
    const before = isRefused ? this.steps.findLast((step) => step.key === key) : undefined;
    const found = before?.found ?? `${picture} ${newsIn(result, call)}`;
    this.steps.push({ key, found, isRefused, ...purposeOf(call) });
    if (this.steps.length > MOST_REMEMBERED) this.steps.shift();
  }

  /** Whether the agent has made this call often enough, alone or in turn with the same others. */
  isEnoughOf(call: ToolCall): boolean {
    const { steps } = this;
    const key = keyOf(call);
    for (let length = 1; length <= LONGEST_ROUND; length++) {
      const round = steps.slice(-length);
      if (round[0]?.key !== key || isWaiting(round)) continue;
      const isNew = ({ key, found }: Step, at: number) =>
        key !== steps[at - length]?.key || found !== steps[at - length]?.found;
      const repeated = steps.length - 1 - steps.findLastIndex(isNew);
      const most = length === 1 ? MOST_ROUNDS.ofOne : MOST_ROUNDS.ofSeveral;
      if (repeated + length >= most * length) return true;
    }
    return false;
  }

  /** Whether the agent goes on like that, although it was told again and again. */
  isStuckWith(calls: ToolCall[]): boolean {
    const latest = this.steps.slice(-MOST_REFUSALS);
    const isTold = latest.length === MOST_REFUSALS && latest.every(({ isRefused }) => isRefused);
    return isTold && calls.some((call) => this.isEnoughOf(call));
  }
}

function keyOf({ name, input }: ToolCall): string {
  // Whatever the model wanted with them, they can't be read.
  if (!isRecord(input)) return 'broken';
  const ignored = IGNORED[name] ?? [];
  const said = name === 'make_plan' ? { ...input, tasks: tasksIn(input) } : input;
  return JSON.stringify([name, said], (key, value) => (ignored.includes(key) ? undefined : value));
}

/** Some models write the list as text. */
function tasksIn({ tasks }: Record<string, unknown>): unknown {
  return typeof tasks === 'string' ? (parseLooseJson(tasks) ?? tasks) : tasks;
}

/** Returns a result without what changes although nothing is new. */
function newsIn(result: string, { name, input }: ToolCall): string {
  if (!isRecord(input)) return '';
  // A page that is opened again has new refs.
  const news = result.replace(/\[e\d+\]/g, '');
  const tasks = tasksIn(input);
  if (name !== 'make_plan' || !Array.isArray(tasks)) return news;
  // Ids that were taken have got a number.
  const ids = tasks.map((task) => literalPattern(String(Object(task).id))).join('|');
  const [before = '', after = ''] = say('It needs task {id}, which failed.', { id: '\n' })
    .split('\n')
    .map(literalPattern);
  return news
    .replace(new RegExp(`^\\*\\*(${ids})(-\\d+)?(?=\\*\\*$| \\(failed\\)\\*\\*$)`, 'gm'), '')
    .replace(new RegExp(`^${before}\\S+${after}$`, 'gm'), '');
}

function purposeOf({ name, input }: ToolCall): Pick<Step, 'waits' | 'looks'> {
  const command = name === 'run_command' && isRecord(input) ? String(input.command) : '';
  const waits = WAIT.test(command);
  return { waits, looks: !waits || /\w/.test(command.replace(WAIT, '')) };
}

/** Whoever waits and then looks again may do so for as long as it takes. */
function isWaiting(round: Step[]): boolean {
  return round.some(({ waits }) => waits) && round.some(({ looks }) => looks);
}

/** The beginning of the result of a call whose arguments can't be read. */
export const BROKEN_ARGUMENTS = 'The arguments are no complete JSON object.';
/** The result of a call for which the model has made up the name of a tool. */
const UNKNOWN_TOOL = /^There is no tool .*\. There are: /;

/** Tells the user why a model gets no further that makes these calls again and again. */
export function explainCircle(model: Model, entries: Entry[], calls: ToolCall[]): ModelFailed {
  const isSame = ({ name }: ToolCall) => calls.some((call) => call.name === name);
  const last = entries.findLast(
    (entry) => 'result' in entry && entry.result !== IN_CIRCLES && isSame(entry.call),
  );
  const result = last && 'result' in last ? last.result.replace(/^Error: /, '') : '';
  // Asking for less would change nothing about it.
  const advice = say(
    'A larger model, or one made for tools, may do better: choose one in Settings > Models.',
  );
  if (result.startsWith(BROKEN_ARGUMENTS)) {
    const reason = say("{model} calls its tools in a way that can't be read.", {
      model: model.name,
    });
    return new TooWeak(reason, { advice });
  }
  if (result.startsWith(WRONG_ARGUMENTS)) {
    const [, reason = ''] = /^\W*(.*)$/m.exec(result.slice(WRONG_ARGUMENTS.length + 1)) ?? [];
    const text = say('{model} uses its tools wrongly ({reason}).', {
      model: model.name,
      reason,
    });
    return new TooWeak(text, { advice });
  }
  return weakness(
    model,
    say('{model} repeats the same steps without getting any further.', { model: model.name }),
    UNKNOWN_TOOL.test(result) ? advice : say('Ask for less at once, or try another model.'),
  );
}
