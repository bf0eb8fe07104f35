import { expect, test } from 'vitest';
import { Conversation } from './conversation.ts';
import type { Entry } from './conversation-entry.ts';

/** A task in which a model thinks, and gives all its calls the same id. */
function taskOf(task: string, model?: string): Entry[] {
  const call = { id: 'functions.read_file:0', name: 'read_file', input: { path: 'tea.txt' } };
  const { id: toolCallId, name: toolName, input } = call;
  const thought = { type: 'reasoning', text: 'Hm' } as const;
  const said = { type: 'tool-call', toolCallId, toolName, input } as const;
  const step: Entry[] = [
    { said: { role: 'assistant', content: [thought, said] }, calls: [call], model },
    { result: task, call },
  ];
  return [{ told: 'Read', task }, ...step, ...step];
}

test('a model gets back what it said itself, and of others what strict services accept', async () => {
  const conversation = new Conversation(() => {});
  conversation.add(...taskOf('first'), ...taskOf('second', 'coffee'), ...taskOf('third', 'tea'));
  const messages = await conversation.messages({ model: 'tea' });
  const parts = messages.flatMap(
    ({ content }) => content as { type: string; toolCallId?: string }[],
  );
  expect(parts.filter(({ type }) => type === 'reasoning')).toHaveLength(2);

  const ids = parts.flatMap(({ toolCallId }) => toolCallId ?? []);
  expect(ids.slice(8)).toEqual(Array(4).fill('functions.read_file:0'));
  const others = ids.slice(0, 8);
  expect(new Set(others).size).toBe(4);
  for (const id of others) expect(id).toMatch(/^\w{9}$/);
});

test('after a summary, an agent still knows what failed and what was cut off', async () => {
  const conversation = new Conversation(() => {});
  conversation.add({ told: 'Tidy up', task: 'run' });
  const change = (changed: string, ...states: ('begun' | 'failed' | undefined)[]) =>
    conversation.add(...states.map((state) => ({ changed, state })));
  change('rm old.txt', 'begun', undefined);
  change('npm test', 'begun', 'failed');
  change('make', 'begun', 'failed', 'begun', undefined);
  change('send letter', 'begun');
  conversation.add({ summary: 'Tidied up.' });
  const [message] = await conversation.messages({ model: 'tea' });
  expect(JSON.stringify(message)).toContain(
    String.raw`- rm old.txt\n- npm test (failed)\n- make\n- send letter (interrupted`,
  );
});

test('long letters that differ only in whom they are for stay several', async () => {
  const conversation = new Conversation(() => {});
  const letter = (to: string, end = 'x') =>
    `send: ${'Dear friend, '.repeat(50)} to ${to} ${'x'.repeat(500)}${end}`;
  for (const to of ['Ann', 'Bob', 'Bob']) conversation.add({ changed: letter(to) });
  conversation.add({ changed: letter('Bob', 'Yours') });
  conversation.add({ changed: `make ${'tea '.repeat(80)}` }, { summary: 'Sent letters.' });
  const text = JSON.stringify(await conversation.messages({ model: 'tea' }));
  expect(text.match(/to \w+|Yours/g)).toEqual(['to Ann', 'to Bob', 'to Bob', 'Yours']);
  expect(text.length).toBeLessThan(1800);
});
