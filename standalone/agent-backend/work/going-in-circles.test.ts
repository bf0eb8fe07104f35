import { expect, test } from 'vitest';
import { Conversation } from './conversation.ts';
import { Circles, IN_CIRCLES } from './going-in-circles.ts';

type Step = [name: string, input: unknown, result: string];

const read = (path: string, result = 'tea'): Step => ['read_file', { path }, result];
const run = (command: string, more = {}): Step => ['run_command', { command, ...more }, 'tea'];
const plan = (id: string, result: string): Step => [
  'make_plan',
  { tasks: [{ id, content: 'Make tea', agent: 'cook', depends_on: [`${id}0`] }] },
  result,
];

/** Makes the calls of one round after the other, and returns after how many the first is refused. */
function roundsUntilRefused(stepsOf: (round: number) => Step[]): number | null {
  const conversation = new Conversation(() => {});
  for (let round = 1; round < 20; round++) {
    const steps = stepsOf(round).map(([name, input, result]) => ({
      result,
      call: { id: '1', name, input },
    }));
    if (steps[0] && conversation.circles.isEnoughOf(steps[0].call)) return round - 1;
    conversation.add(...steps, { summary: 'There is tea.' });
  }
  return null;
}

test.each<[string, number | null, (round: number) => Step[]]>([
  ['the same call', 5, () => [read('a')]],
  ['a command in other words', 5, (round) => [run('ls', { purpose: `Look ${round}` })]],
  ['a page with new refs', 5, (round) => [read('a', `[e${round}] button "Order"`)]],
  ['two calls in turn', 3, () => [read('a'), read('b')]],
  ['four calls in turn', 3, () => [read('a'), read('b'), read('c'), run('ls')]],
  ['calls of which one brings news', null, (round) => [read('a'), read('b', `${round}`)]],
  ['broken calls', 5, (round) => [['read_file', `{"path": "${round}`, `No ${round}`]]],
  [
    'a plan with new ids',
    5,
    (round) => [plan(`t${round}`, `**t${round}-2**\n\nTea\n\n**t${round} (failed)**\n\nNo milk`)],
  ],
  [
    'a plan with new ids in a text',
    5,
    (round) => [['make_plan', { tasks: `[{"id": "t${round}"}]` }, `**t${round}**\n\nTea`]],
  ],
  ['a failed plan', 5, (round) => [plan(`${round}`, `It needs task ${round}, which failed.`)]],
  ['a plan with news', null, (round) => [plan(`t${round}`, `**t${round}**\n\n**${round}** teas`)]],
  ['waiting and looking', null, () => [run('sleep 30'), run('ls')]],
  ['waiting and looking at once', null, () => [run('ping -n 31 127.0.0.1 >nul & dir')]],
  ['only waiting', 5, () => [run('sleep 30')]],
])('%s: refused after %s rounds', (_, rounds, stepsOf) => {
  expect(roundsUntilRefused(stepsOf)).toBe(rounds);
});

test('an agent is stuck if it goes on in spite of five refusals', () => {
  const circles = new Circles();
  const calls = ['a', 'b'].map((path) => ({ id: '1', name: 'read_file', input: { path } }));
  const results = [...Array(6).fill('tea'), ...Array(5).fill(IN_CIRCLES)];
  const states = results.map((result, index) => {
    const call = calls[index % 2];
    if (call) circles.add({ result, call });
    return circles.isStuckWith(calls);
  });
  expect(states.indexOf(true)).toBe(10);
});
