/*
 * Checks which pictures a conversation passes to the model, and which lines of text replace the
 * others. Each test writes real image files to a temporary folder, adds calls of `read_file` with
 * their results through `look`, and then inspects the generated messages through `shown`. The
 * folder is shared by the tests and removed after the last one.
 */
import { randomBytes } from 'node:crypto';
import { mkdtemp, rename, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Conversation } from '../conversation.ts';
import { messageOf } from '../model/model.ts';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-pictures-'));
});
afterAll(() => rm(folder, { recursive: true }));

const picture = (name: string) => join(folder, name);

function look(conversation: Conversation, path: string): void {
  // The path doubles as the id, so looking at one file repeatedly gives calls with equal ids.
  const call = { id: path, name: 'read_file', input: { path } };
  conversation.add({ said: messageOf('', [call]), calls: [call] });
  conversation.add({ result: 'The picture follows.', call, picture: path });
}

/** The pictures that the model gets, and the lines in place of others. */
async function shown(conversation: Conversation, most?: number) {
  const messages = await conversation.messages({ model: 'tea', mostPictures: most });
  const parts = messages.flatMap(({ role, content }) =>
    role === 'user' && Array.isArray(content) ? content : [],
  );
  return {
    pictures: parts.flatMap((part) => (part.type === 'file' ? [part.data as Buffer] : [])),
    text: parts.map((part) => (part.type === 'text' ? part.text : '')).join('\n'),
  };
}

test('a large picture becomes small, and stays as it was seen', async () => {
  const width = 2400;
  const raw = { width, height: 1800, channels: 3 } as const;
  const noise = sharp(randomBytes(width * raw.height * 3), { raw });
  // Noise hardly compresses, which makes the file exceed 5 MiB. Orientation 6 means a quarter
  // turn, so the picture counts as 1800 by 2400.
  await noise.withMetadata({ orientation: 6 }).jpeg({ quality: 100 }).toFile(picture('large.jpg'));
  expect((await stat(picture('large.jpg'))).size).toBeGreaterThan(5 * 1024 * 1024);
  await writeFile(picture('broken.png'), 'no picture');

  const conversation = new Conversation(() => {});
  look(conversation, picture('large.jpg'));
  look(conversation, picture('broken.png'));
  // This first request must precede the renaming, since it is what makes the conversation keep a
  // small version. The second one can't find the old path any more.
  await shown(conversation);
  await rename(picture('large.jpg'), picture('renamed.jpg'));
  const { pictures, text } = await shown(conversation);
  expect(pictures).toHaveLength(1);
  // The longest side shrinks from 2400 to 1568, and the other from 1800 to 1800 × 1568 / 2400 =
  // 1176.
  expect(await sharp(pictures[0]).metadata()).toMatchObject({ width: 1176, height: 1568 });
  expect(text).toContain('broken.png: no picture');
});

test('at twenty pictures, the oldest ten become a line each', async () => {
  const create = { width: 8, height: 8, channels: 3, background: 'red' } as const;
  await sharp({ create }).png().toFile(picture('red.png'));
  const conversation = new Conversation(() => {});
  const counts: number[] = [];
  for (let count = 1; count <= 30; count += 1) {
    look(conversation, picture('red.png'));
    counts.push((await shown(conversation)).pictures.length);
  }
  // The slice starts at the 18th look. The 20th leaves 10 pictures, nine more bring them to 19,
  // and the 30th leaves 10 again.
  expect(counts.slice(17)).toEqual([18, 19, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 10]);
  // Of 30 looks, 10 are still pictures, so 20 have become lines.
  expect((await shown(conversation)).text.match(/seen before, read it again/g)).toHaveLength(20);
  expect((await shown(conversation, 1)).pictures).toHaveLength(1);
  expect((await shown(conversation, 0)).text).toContain("you can't see pictures");
});
