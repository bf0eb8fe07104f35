import { expect, test } from 'vitest';
import { Conversation } from './conversation.ts';
import type { Entry } from './entry.ts';

/** A task in which the model thinks, and gives all its calls the same id. */
function taskOf(task: string): Entry[] {
  const call = { id: 'functions.read_file:0', name: 'read_file', input: { path: 'tea.txt' } };
  const { id: toolCallId, name: toolName, input } = call;
  const thought = { type: 'reasoning', text: 'Hm' } as const;
  const said = { type: 'tool-call', toolCallId, toolName, input } as const;
  const step: Entry[] = [
    { said: { role: 'assistant', content: [thought, said] }, calls: [call] },
    { result: task, call },
  ];
  return [{ told: 'Read', task }, ...step, ...step];
}

test('another model can go on with what strict services accept of the earlier tasks', async () => {
  const conversation = new Conversation(() => {});
  conversation.add(...taskOf('first'), ...taskOf('second'));
  const messages = await conversation.messages();
  const parts = messages.flatMap(
    ({ content }) => content as { type: string; toolCallId?: string }[],
  );
  expect(parts.filter(({ type }) => type === 'reasoning')).toHaveLength(2);

  const ids = parts.flatMap(({ toolCallId }) => toolCallId ?? []);
  const [first, , second] = ids;
  expect(ids).toEqual([first, first, second, second, ...Array(4).fill('functions.read_file:0')]);
  expect(first).not.toBe(second);
  for (const id of [first, second]) expect(id).toMatch(/^\w{9}$/);
});
