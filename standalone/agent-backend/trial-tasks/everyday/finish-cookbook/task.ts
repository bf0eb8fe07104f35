/*
 * Trial task in which a team is stopped once the first recipe exists and then told to go on. The
 * coordinator plans twice with the same function, and the second plan has only what is missing.
 * The recording finds an agent's steps by a part of its task's content, such as "recipe for stew".
 * Slow steps keep the others from finishing before the stop.
 */
import assert from 'node:assert/strict';
import type { Conversation } from '../../model/conversation.ts';
import { call, say, slow } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const DISHES = ['soup', 'stew', 'salad', 'cake'];
const write = (dish: string) =>
  call('write_file', { path: `recipes/${dish}.md`, content: `# ${dish}\n\nServes six.\n` });

/** Plans only what isn't there yet. */
function planRest({ result }: Conversation) {
  // If the result lists recipes/soup.md, then stew, salad and cake are left. If it lists none, all
  // four are planned.
  const rest = DISHES.filter((dish) => !result.includes(`recipes/${dish}.md`));
  return call('make_plan', {
    title: 'Cookbook',
    tasks: rest.map((dish) => ({
      id: dish,
      content: `Write a recipe for ${dish}`,
      agent: 'document_agent',
    })),
  });
}

/** The user stops a team, and then lets it go on. */
export const finishCookbook: Task = {
  messages: [
    'Write a short recipe that serves six for each of soup, stew, salad and cake, as recipes/soup.md and so on, with a task of its own for each.',
    'Go on with those that are missing.',
  ],
  request: { session_mode: 'workforce' },
  stopsAt: 'recipes/soup.md',
  check({ files }) {
    // Sorted on both sides, since agents finish in any order. A file too many fails as well.
    assert.deepEqual(Object.keys(files).sort(), DISHES.map((dish) => `recipes/${dish}.md`).sort());
    for (const text of Object.values(files)) assert.match(text, /six|6/i);
  },
  recording: {
    coordinator: [planRest, planRest, say('The cookbook is complete.')],
    // It is written only once.
    'recipe for soup': [write('soup'), slow(60_000, say('Written.'))],
    ...Object.fromEntries(
      DISHES.slice(1).map((dish) => [
        `recipe for ${dish}`,
        // The user stops the first attempt.
        [[slow(60_000, write(dish)), write(dish)], say('Written.')],
      ]),
    ),
  },
};
