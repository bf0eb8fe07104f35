/*
 * Drives sumUp and olderHalf over a real Conversation, with a fake model that refuses questions
 * longer than LIMIT characters. agentWith fills the history with a call and a result for each
 * letter, and sumUpWith sums up once and returns the questions that the model accepted. The tests
 * then read the conversation's messages to see what was replaced and what stayed.
 */
import { expect, test } from 'vitest';
import type { Agent } from './agent.ts';
import { Conversation } from './conversation.ts';
import { type Answer, type Model, messageOf } from './model/model.ts';
import { ModelFailed } from './model/model-failed.ts';
import { olderHalf, sumUp } from './shorten-conversation.ts';

/** What the model's service takes, in characters. */
const LIMIT = 50_000;

const answerOf = (text: string, calls: Answer['calls'] = []): Answer => ({
  message: messageOf(text, calls),
  text,
  calls,
  tokens: 7,
});

/** An agent that has read some letters, and one with an instruction to send another. */
function agentWith(letters: string[]): Agent {
  const conversation = new Conversation(() => {});
  conversation.add({ told: 'Add up the letters', task: 'run' });
  for (const [index, result] of letters.entries()) {
    const call = { id: `${index}`, name: 'read_file', input: { path: `${index}.txt` } };
    conversation.add({ said: messageOf('', [call]), calls: [call] });
    if (index === 0) conversation.add({ changed: 'send_letter: to the bank' });
    conversation.add({ result, call });
  }
  const shownWork = { used: () => {} };
  return { conversation, shownWork, task: 'Add up the letters', tools: {} } as unknown as Agent;
}

async function sumUpWith(agent: Agent, answers: Answer[]): Promise<string[]> {
  const asked: string[] = [];
  const model: Model = {
    name: 'tea',
    service: 'kitchen',
    id: 'tea',
    async ask({ messages, tools }) {
      expect(tools).toEqual({});
      const text = String(messages[0]?.content);
      // A refusal makes askInPieces halve the work and ask again. It is thrown before the push, so
      // neither `asked` nor the numbers in the summaries count it.
      if (text.length > LIMIT) throw new ModelFailed('Too much', { refused: 'question' });
      asked.push(text);
      return answers.shift() ?? answerOf(`Summary ${asked.length}`);
    },
  };
  await sumUp(agent, model, new AbortController().signal, olderHalf(agent.conversation, null));
  return asked;
}

test('only the older half is summed up, all of it, in as many pieces as the service needs', async () => {
  // Each letter has 19,889 characters, so three of them exceed LIMIT and need at least two
  // questions. The fourth lies near the middle, and no check below names it.
  const letters = Array.from({ length: 8 }, (_, letter) =>
    Array.from({ length: 3000 }, (_, line) => `${letter}-${line}`).join('\n'),
  );
  const agent = agentWith(letters);
  const asked = await sumUpWith(agent, []);
  const text = asked.join('\n');
  for (const line of letters.slice(0, 3).flatMap((letter) => letter.split('\n'))) {
    if (!text.includes(line)) throw new Error(`${line} was left out`);
  }
  const [told, ...rest] = await agent.conversation.messages({ model: 'tea' });
  expect(told?.content).toMatchObject([
    { text: expect.stringMatching(/^Add up the letters[\s\S]*Summary 1[\s\S]*Summary 2/) },
  ]);
  // The fake summaries don't mention this change, so it must survive without them.
  expect(JSON.stringify(told)).toContain('send_letter: to the bank');
  // The newer half stays word for word.
  for (const letter of letters.slice(4))
    expect(JSON.stringify(rest)).toContain(JSON.stringify(letter));
  expect(rest.length).toBeLessThanOrEqual(2 * 5);
});

test('neither silence nor a call takes the place of the summary', async () => {
  const agent = agentWith(['Tea', 'Coffee']);
  const call = { id: '1', name: 'read_file', input: {} };
  // The third attempt is the last that sumUp allows, and its plain text is taken.
  await sumUpWith(agent, [answerOf(''), answerOf('', [call]), answerOf('Tea was read')]);
  expect(JSON.stringify(await agent.conversation.messages({ model: 'tea' }))).toContain(
    'Tea was read',
  );

  // Here all three attempts are calls, the last two only written as text. sumUp then leaves a
  // notice in place of a summary: Tea is gone, and Cocoa stays.
  const busy = agentWith(['Tea', 'Coffee', 'Cocoa']);
  const written = answerOf('I go on: {"name": "read_file", "arguments": {}}');
  await sumUpWith(busy, [answerOf('', [call]), written, written]);
  const kept = JSON.stringify(await busy.conversation.messages({ model: 'tea' }));
  expect(kept).toMatch(/no summary of these steps.*Cocoa/);
  expect(kept).not.toMatch(/"Tea"|I go on/);

  // With a single letter, the older part is the whole conversation. Three silent attempts make
  // sumUp throw before it adds anything, so Tea is still there.
  const stubborn = agentWith(['Tea']);
  const silence = Array.from({ length: 9 }, () => answerOf(''));
  await expect(sumUpWith(stubborn, silence)).rejects.toThrow('gives no answer');
  expect(JSON.stringify(await stubborn.conversation.messages({ model: 'tea' }))).toContain('Tea');
});
