/*
 * Lets the model's service refuse requests for their length, their pictures, their content or for
 * no lasting reason, and checks that the agent still gets to an answer or fails without spoiling
 * the session. The scripted service decides by what it is sent, not by a fixed order, because the
 * number of attempts is up to the backend. Recordings are therefore often one function repeated
 * more times than needed. A correct final answer proves that what mattered survived the
 * shortening.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { type Conversation, isSummaryDue } from '../model/conversation.ts';
import { call, refused, say, slow } from '../model/recording.ts';
import {
  address,
  folder,
  models,
  openChat,
  prepareTrialBackend,
  restart,
} from './trial-backend.ts';

prepareTrialBackend();

test('a long question that the service refuses is shortened, whatever the reason it gives', async () => {
  // The file has 6 + 7 × 3000 = 21,006 characters, so a request that holds all of it is over the
  // limit of 20,000 below.
  await writeFile(join(folder, 'tea.txt'), `Green\n${'filler '.repeat(3000)}`);
  const answer = (sent: Conversation) => {
    // Neither the status nor the words mention the length, so the backend cannot tell the cause
    // from them.
    if (sent.text.length > 20_000) return refused(422, 'Validation of the input failed');
    if (/Green/.test(sent.text)) return say('Green');
    return isSummaryDue(sent) ? say('Only fillers') : call('read_file', { path: 'tea.txt' });
  };
  expect(await openChat(Array(9).fill(answer)).ask('Which tea?')).toMatchObject({ text: 'Green' });
});

test("a task that exceeds the model's context is finished, even if it is killed during a summary", async () => {
  let summaries = 0;
  const secrets = ['amber', 'birch', 'cedar', 'delta', 'ember', 'frost'];
  for (const [index, word] of secrets.entries()) {
    // Each file has about 10,500 characters. Three fit under the limit of 40,000, four do not, so
    // the six secrets can never be read without a summary.
    await writeFile(join(folder, `${index}.txt`), `secret: ${word}\n${'filler '.repeat(1500)}`);
  }
  const answer = (sent: Conversation) => {
    if (sent.text.length > 40_000) {
      return refused(400, "This model's maximum context length is 8192 tokens.");
    }
    // The match keeps the word "secret:", so a summary made of these matches is recognised in
    // later requests too. The set drops a secret that stands both in a summary and in a file.
    const known = [...new Set([...sent.text.matchAll(/secret: (\w+)/g)].map(([text]) => text))];
    if (isSummaryDue(sent)) {
      summaries += 1;
      // Only the first summary takes a minute, which leaves time to kill the backend during it.
      // The one after the restart comes at once.
      return slow(summaries === 1 ? 60_000 : 0, say(known.join(', ')));
    }
    if (known.length === secrets.length) return say(known.join(', '));
    // The number of known secrets is also the number of the next file: with amber and birch known,
    // it reads 2.txt. A secret lost in a summary would send the agent back to a file.
    return call('read_file', { path: `${known.length}.txt` });
  };
  const chat = openChat(Array(20).fill(answer));
  await chat.send('What are the six secrets?');
  await expect.poll(() => summaries).toBe(1);
  await restart();
  const { text } = await chat.resume(address);
  for (const word of secrets) expect(text).toContain(word);
});

test.each([
  [30_000, true],
  [32_000, false],
])('whether a model with a context of %s tokens should have more: %s', async (size, isAdvised) => {
  const recording = Array(9).fill(refused(400, 'The prompt is too long for the context length'));
  // The request names another model server address, so the empty recording is not what answers
  // here.
  const chat = openChat([], {}, { api_url: models.play('small', recording, size) });
  const { step, text } = await chat.ask('What is here?');
  expect({ step, isAdvised: text.includes('Start its server') }).toEqual({
    step: 'error',
    isAdvised,
  });
});

test('a service that is down for a while neither ends a long task nor makes the agent forget', async () => {
  const down = refused(503, 'Overloaded');
  const broken = refused(500, 'Out of order');
  const chat = openChat([
    (sent) => (isSummaryDue(sent) ? broken : call('list_files')),
    // One failure more than ends a task at first. The next would take another minute.
    [...Array(4).fill(down), say('Noted.')],
    (sent) => (sent.text.includes('Try again') ? say(sent.find(/I like \w+/)) : broken),
  ]);
  expect(await chat.ask('I like Zanzibar')).toMatchObject({ text: 'Noted.' });
  expect(await chat.ask('What do I like?')).toMatchObject({ step: 'error' });
  await chat.leave();
  expect(await chat.ask('Try again')).toMatchObject({ text: 'I like Zanzibar' });
});

test('a message that the service refuses does not end the session', async () => {
  const answer = (sent: Conversation) =>
    sent.text.includes('forbidden') ? refused(400, 'Not allowed') : say('Here you are.');
  const chat = openChat(Array(9).fill(answer));
  expect(await chat.ask('Tell me something forbidden')).toMatchObject({ step: 'error' });
  await chat.leave();
  expect(await chat.ask('Then make tea')).toMatchObject({ text: 'Here you are.' });
  const before = models.requestsTo('model').length;
  expect(await chat.ask('And coffee')).toMatchObject({ text: 'Here you are.' });
  // Exactly one more request means that the refused message is not sent again and refused anew in
  // each later task.
  expect(models.requestsTo('model')).toHaveLength(before + 1);
});

test.each([
  [2, 400, 'Too many images'],
  [0, 400, 'Too many images'],
  [2, 413, 'Request Entity Too Large'],
])('a service that takes %i pictures (%i: %s) gets the newest ones', async (most, ...refusal) => {
  const create = { width: 8, height: 8, channels: 3, background: 'red' } as const;
  const paths = [1, 2, 3, 4, 5].map((number) => join(folder, `${number}.png`));
  for (const path of paths) await sharp({ create }).toFile(path);
  const chat = openChat([
    (sent) => (sent.pictures.length > most ? refused(...refusal) : say(sent.text)),
  ]);
  const { text } = await chat.ask('What do they show?', paths);
  const missing = paths.filter((path) => text.includes(`(${path}`));
  // The answer repeats the text that was sent, where a picture left out is named by its path in
  // brackets. With 5 pictures and room for 2, these are the first three; with room for none, all
  // five.
  expect(missing).toEqual(paths.slice(0, paths.length - most));
});

test('a picture that the service finds indecent does not make the model blind', async () => {
  const paths = [1, 2].map((number) => join(folder, `${number}.png`));
  const create = { width: 8, height: 8, channels: 3, background: 'red' } as const;
  for (const path of paths) await sharp({ create }).toFile(path);
  const policy = refused(400, "The prompt triggers the service's content management policy.");
  // The service looks at the whole conversation, so the word "beach" in the second question makes
  // it accept the first picture as well.
  const chat = openChat(
    Array(9).fill(({ text, pictures }: Conversation) =>
      pictures.length > 0 && !text.includes('beach') ? policy : say(`${pictures.length} pictures`),
    ),
  );
  expect(await chat.ask('What is this?', paths.slice(0, 1))).toMatchObject({ text: '0 pictures' });
  // Two pictures show that the one left out before is sent again, and not dropped for good.
  expect(await chat.ask('And the beach?', paths.slice(1))).toMatchObject({ text: '2 pictures' });
});
