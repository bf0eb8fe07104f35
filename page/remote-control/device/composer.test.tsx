// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { showComponents, writeInto } from '#page/testing/components.ts';
import { journalOf } from '#page/testing/journal.ts';
import { heldAnswer } from '#page/testing/services.ts';
import { Composer } from './composer.tsx';
import type { RemoteSession, RemoteSessionState } from './remote-session.ts';
import { SessionStory } from './session-story.ts';

const ASK = { interaction_id: 'i', interaction_type: 'question', agent: 'a', question: 'Which?' };
/**
 * The question comes last, so slice(0, 2) in openComposer gives a running task that hasn't asked
 * anything yet.
 */
const EVENTS = journalOf('r', [
  { event_type: 'run.attempt_started' },
  { event_type: 'user.message', payload: { content: 'Write about tea' } },
  { event_type: 'interaction.requested', legacy_step: 'ask', payload: ASK },
]).map((event, index) => ({ ...event, cloud_cursor: 1 + index }));

/**
 * Starts a new story for each call, so the tasks follow from the given events alone.
 */
function told(events: typeof EVENTS) {
  const story = new SessionStory('p');
  for (const event of events) story.take(event);
  return story.tasks;
}

/**
 * The random id gives each test a draft key of its own; otherwise a draft left in sessionStorage
 * would fill the field of the next test.
 */
async function openComposer(id = String(Math.random())) {
  const store = createStore(() => ({ tasks: told(EVENTS.slice(0, 2)), commands: [] as object[] }));
  // The three ways to send share this promise. Until a test gives the answer, the composer stays
  // in the state of sending.
  const sending = heldAnswer();
  const session = {
    id,
    store: store as unknown as { getState(): RemoteSessionState },
    say: vi.fn(() => sending.promise),
    reply: vi.fn(() => sending.promise),
    decide: vi.fn(() => sending.promise),
    takeBackAnswers: () => ['Black'],
  };
  const { render, run, type, press } = showComponents();
  await render(<Composer session={session as unknown as RemoteSession} isOnline />);
  const field = () => document.querySelector('textarea');
  return {
    session,
    sending,
    run,
    press,
    // Lets the question arrive. The extra fields go into the payloads, so a test can turn it into
    // an approval or give it another id.
    ask: (more = {}) =>
      run(() => {
        const events = EVENTS.map((event) => ({
          ...event,
          payload: { ...event.payload, ...more },
        }));
        store.setState({ tasks: told(events) });
      }),
    // A rejected reply makes the composer call takeBackAnswers, which returns 'Black' here.
    giveBack: () =>
      run(() => store.setState({ commands: [{ type: 'human_reply', status: 'rejected' }] })),
    write: (text: string) => type(field(), text),
    // The input type matters, because the composer tells an undo or redo from typing by it.
    bringBack: (text: string, inputType: string) => run(() => writeInto(field(), text, inputType)),
    written: () => field()?.value,
    compose: (state: 'start' | 'end') =>
      run(() => field()?.dispatchEvent(new Event(`composition${state}`, { bubbles: true }))),
    // Unlike submit(), requestSubmit() fires the submit event that the composer listens to.
    send: () => run(() => document.querySelector('form')?.requestSubmit()),
  };
}

test('a message that was begun before a question came is no answer to it', async () => {
  const { session, ask, write, send } = await openComposer();
  await write('Then write');
  await ask();
  // The text was begun without a question, and adding to it doesn't change what it is meant for.
  await write('Then write a summary');
  await send();
  expect(session.say).toHaveBeenCalledWith('Then write a summary');
  expect(session.reply).not.toHaveBeenCalled();
});

test('what is written over all of it after a question came answers it', async () => {
  const { session, ask, write, compose, send } = await openComposer();
  await write('Then write');
  await ask();
  // With everything selected, the first change counts as a fresh start, so 'The' belongs to the
  // question that is open by now.
  document.querySelector('textarea')?.select();
  await compose('start');
  await write('The');
  await compose('end');
  await write('The green one');
  await send();
  expect(session.reply).toHaveBeenCalledWith(expect.anything(), 'The green one');
});

const ANSWER = 'The green one, please';

test.each([
  ['an undo brings back the message that was no answer', ['Then write it']],
  ['an undo brings back a part of the message, letter by letter', ['Then wri']],
  ['a redo brings back the answer', ['Then write it', ANSWER]],
])('%s', async (_, broughtBack) => {
  const { session, ask, write, compose, bringBack, send } = await openComposer();
  await write('Then write');
  await ask();
  await write('Then write it');
  document.querySelector('textarea')?.select();
  await compose('start');
  await write(ANSWER);
  await compose('end');
  const [undone = '', redone] = broughtBack;
  // 'Then wri' is only a part of what was written, and must still count as the message and not as
  // the answer.
  await bringBack(undone, 'historyUndo');
  if (redone) await bringBack(redone, 'historyRedo');
  await send();
  // The text that was brought back last decides: the message goes to say, the answer to reply.
  const text = redone ?? undone;
  if (text === ANSWER) expect(session.reply).toHaveBeenCalledWith(expect.anything(), text);
  else expect(session.say).toHaveBeenCalledWith(text);
});

test.each([
  [['once', 'run'], 'Approve once', 'once'],
  [['run', 'space'], 'Allow for this task', 'run'],
])('with the scopes %j the button says "%s"', async (allowed_scopes, label, scope) => {
  const { session, ask, press } = await openComposer();
  await ask({ interaction_type: 'approval', allowed_scopes });
  // It would hold longer than the link.
  expect(document.body.textContent).not.toContain('Always allow');
  await press(label);
  expect(session.decide).toHaveBeenCalledWith(
    expect.anything(),
    { decision: 'approved', scope },
    label,
  );
});

test('a key that has answered one approval does not answer the next', async () => {
  const { ask } = await openComposer();
  const button = () => document.querySelector('button');
  await ask({ interaction_type: 'approval', allowed_scopes: ['once'] });
  button()?.focus();
  expect(document.activeElement).toBe(button());
  // The new button looks the same, but the other interaction id gives Choices a new key. React
  // replaces the focused button, the focus falls back to the body, and a key that is pressed again
  // hits nothing.
  await ask({ interaction_type: 'approval', allowed_scopes: ['once'], interaction_id: 'next' });
  expect(button()?.textContent).toBe('Approve once');
  expect(document.activeElement).toBe(document.body);
});

test('what is typed while a message is sent stays, also in the middle of a word', async () => {
  const { session, sending, run, ask, giveBack, write, written, compose, send } =
    await openComposer();
  await ask();
  await write('Green');
  await send();
  expect(session.reply).toHaveBeenCalledOnce();
  // The reply is still on its way, so 'Green' stands in the field and the user types on behind it.
  await write('Green and then');
  await compose('start');
  // The reply gets through and an answer comes back in the middle of a composition, so neither may
  // change the field yet.
  await run(() => sending.give({}));
  await giveBack();
  expect(written()).toBe('Green and then');
  await compose('end');
  // Both changes are made up for now: 'Green' is cut from the front, which leaves 'and then', and
  // 'Black' goes before it with a blank line between.
  expect(written()).toBe('Black\n\nand then');
});

test.each(['Buy tea', '42', '{"tea":2}'])(
  'a draft that an earlier version stored is still there: %s',
  async (text) => {
    // 'Buy tea' isn't JSON, while 42 and the object are valid JSON without a text in them. All
    // three must come back as the plain string.
    sessionStorage.setItem('quelix:remote-control-draft:old', text);
    const { written } = await openComposer('old');
    expect(written()).toBe(text);
  },
);
