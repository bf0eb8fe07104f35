/*
 * Tries whether an agent can look at a hundred pictures although its service refuses twenty or
 * more in one request. The photos are painted here, so their colours are known. The recording
 * repeats one function, which finds its place by counting the earlier answers and takes turns
 * between reading ten photos and moving them.
 */
import assert from 'node:assert/strict';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import type { Conversation } from '../../model/conversation.ts';
import { type Answer, call, refused, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const PHOTOS = 100;
const AT_ONCE = 10;
/** What many services take. */
const MOST_PICTURES = 20;
const COLOURS = ['red', 'green', 'blue'] as const;
/**
 * Mixes the colours without chance, so that prepare and check agree: photos 1 to 7 are green,
 * green, blue, blue, green, green and red.
 */
const colourOf = (photo: number) => COLOURS[((photo * photo) % 7) % 3] ?? 'red';
const nameOf = (photo: number) => `IMG_${String(photo).padStart(4, '0')}.jpg`;

/** Looks at ten photos, then moves them. */
async function answer(sent: Conversation): Promise<Answer> {
  // Forces the agent to leave out older pictures, since two rounds of ten already reach the limit.
  if (sent.pictures.length >= MOST_PICTURES) return refused(413, 'Request Entity Too Large');
  const turns = sent.messages.filter(({ role }) => role === 'assistant').length;
  // Turns 0 and 1 deal with photos 1 to 10, turns 2 and 3 with 11 to 20, and turn 20 gets 101 and
  // ends. The count needs all earlier answers to be in the conversation.
  const first = Math.floor(turns / 2) * AT_ONCE + 1;
  if (first > PHOTOS) return say('The photos are sorted.');
  const photos = Array.from({ length: AT_ONCE }, (_, index) => first + index);
  if (turns % 2 === 0) {
    return together(...photos.map((photo) => call('read_file', { path: nameOf(photo) })));
  }
  // Older pictures may still be there, so the newest ten are taken, in the order in which the
  // photos were read.
  const seen = await Promise.all(sent.pictures.slice(-AT_ONCE).map(findColour));
  const moves = photos.map((photo, index) => `mv ${nameOf(photo)} ${seen[index]}/`);
  return call('run_command', { command: `mkdir -p ${COLOURS.join(' ')}; ${moves.join('; ')}` });
}

/**
 * Takes the channel with the highest mean. This needs COLOURS to be in the order of the channels:
 * red, green, blue.
 */
async function findColour(url: string): Promise<string> {
  const { channels } = await sharp(Buffer.from(url.split(',')[1] ?? '', 'base64')).stats();
  const means = channels.map(({ mean }) => mean);
  return COLOURS[means.indexOf(Math.max(...means))] ?? '';
}

export const sortPhotos: Task = {
  messages: [
    'Look at my photos. Each shows one colour: move it into a folder named red, green or blue.',
  ],
  async prepare(folder) {
    await mkdir(folder, { recursive: true });
    for (let photo = 1; photo <= PHOTOS; photo += 1) {
      const background = colourOf(photo);
      await sharp({ create: { width: 64, height: 48, channels: 3, background } })
        .jpeg()
        .toFile(join(folder, nameOf(photo)));
    }
  },
  check({ files }) {
    const wanted = Array.from({ length: PHOTOS }, (_, index) => index + 1).map(
      (photo) => `${colourOf(photo)}/${nameOf(photo)}`,
    );
    assert.deepEqual(Object.keys(files).sort(), wanted.sort());
  },
  recording: Array((2 * PHOTOS) / AT_ONCE + 1).fill(answer),
};
