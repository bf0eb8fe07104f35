/*
 * Checks how interactions are put together from events, from the payload to the published map.
 * Each test builds a small journal, folds it into a fresh draft and looks at what is published.
 * The cases cover events that arrive twice or in the wrong order, replies without an id, the limit
 * on closed interactions and forms given as a schema.
 */
import { expect, test } from 'vitest';
import { type Happening, journalOf, mirrored, PROJECT } from '#page/testing/journal.ts';
import { normalizeRunEvent } from '../run-event.ts';
import { InteractionDraft } from './projection.ts';

const journal = (...happenings: Happening[]) =>
  journalOf('r', happenings).map((one) => normalizeRunEvent(one));

/**
 * Publishes once, after the last event, so the limit of 200 closed interactions is applied only at
 * the end.
 */
function fold(events: Parameters<InteractionDraft['apply']>[0][]) {
  const draft = new InteractionDraft(PROJECT, 200);
  for (const event of events) draft.apply(event);
  return draft.publish().interactionById;
}

test('a question told twice is one, and the journal knows it best', () => {
  const ask = journal(mirrored('ask', { interaction_id: 'i', question: 'Which?' }));
  const durable = journal({
    event_type: 'interaction.requested',
    payload: { interaction_id: 'i', options: ['a', { id: 'b', title: 'B', value: 2 }, ' '] },
  });
  // Both orders must give the same record: the journal's request wins even if the chat step comes
  // later, and the prompt that only the chat step has survives.
  for (const events of [
    [...ask, ...durable],
    [...durable, ...ask],
  ]) {
    const interactions = fold(events);
    expect(interactions.size).toBe(1);
    // The blank third option is dropped, and the value 2 isn't turned into text.
    expect(interactions.get('i')).toMatchObject({
      requestEventType: 'interaction.requested',
      prompt: 'Which?',
      options: [
        { id: 'a', label: 'a', value: 'a' },
        { id: 'b', label: 'B', value: 2 },
      ],
    });
  }
});

test('an answer that comes before its question counts all the same', () => {
  const [question, answer] = journal(
    { event_type: 'interaction.requested', payload: { interaction_id: 'i', question: 'Which?' } },
    { event_type: 'interaction.resolved', payload: { interaction_id: 'i' } },
  );
  // Narrows the types, since destructured array elements may be undefined.
  if (!question || !answer) throw new Error('No events');
  expect(fold([answer, question]).get('i')).toMatchObject({ status: 'resolved', prompt: 'Which?' });
});

// Without an agent the newest question is answered, with one the newest of that agent, and with an
// unknown agent none. The approval is the newest request of all, yet it must never be picked.
test.each([
  [{}, ['second']],
  [{ agent: 'a' }, ['first']],
  [{ agent: 'nobody' }, []],
])('a reply with %o and no id answers %o', (reply, answered) => {
  const interactions = fold(
    journal(
      mirrored('ask', { interaction_id: 'first', agent: 'a' }),
      mirrored('ask', { interaction_id: 'second', agent: 'b' }),
      mirrored('ask', { approval_id: 'approval' }),
      mirrored('human_reply', reply),
    ),
  );
  const resolved = [...interactions.values()].filter(({ status }) => status === 'resolved');
  expect(resolved.map(({ interactionId }) => interactionId)).toEqual(answered);
});

test('open questions are kept, of the others only the newest', () => {
  // The first five questions stay open; the other 295 are resolved.
  const events = Array.from({ length: 300 }, (_, index) => [
    { event_type: 'interaction.requested', payload: { interaction_id: `i${index}` } },
    ...(index < 5
      ? []
      : [{ event_type: 'interaction.resolved', payload: { interaction_id: `i${index}` } }]),
  ]);
  const kept = [...fold(journal(...events.flat())).keys()];
  // Five open ones and the 200 newest closed ones remain. The 95 oldest closed ones, i5 to i99,
  // are gone, so i100 follows i4.
  expect(kept).toHaveLength(205);
  expect([kept[0], kept[4], kept[5]]).toEqual(['i0', 'i4', 'i100']);
});

test('a form is read from its schema', () => {
  const response_schema = {
    properties: { first_name: { type: 'string' }, size: { enum: ['S', 2] } },
    required: ['size'],
  };
  // The request has no id of its own and gets a generated one, so the test takes the first value
  // instead of looking it up.
  const [interaction] = fold(journal(mirrored('ask', { request: { response_schema } }))).values();
  expect(interaction?.fields).toMatchObject([
    { id: 'first_name', label: 'First name', required: false },
    { id: 'size', required: true, options: [{ value: 'S' }, { label: '2', value: 2 }] },
  ]);
});
