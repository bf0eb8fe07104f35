/*
 * Leads two users through the same course and compares what they can read. Both are given the same
 * script, message and replies, but only the shaken one suffers mishaps. For each scene the order
 * is: a mishap at work, the mark appears, the pages are compared, a mishap at rest, another
 * comparison, the response. At the end the attempts of each backend are counted, which shows
 * whether work was begun twice or not at all.
 */
import { expect } from '@playwright/test';
import { scriptNextRun } from '../session.ts';
import { type Course, type Mishap, markOf, scriptsOf, type Task } from './course.ts';
import { CATCH_UP_MS, type Reader } from './reader.ts';

/** Two users with backends of their own, who do the same. */
export interface Stage {
  /** Nothing ever happens to this one's page. */
  calm: Reader;
  /** Every mishap is this one's. */
  shaken: Reader;
}

/**
 * Kept across courses, since they may share a stage: each session gets a title that finds only its
 * own row.
 */
let count = 0;

/** Plays a course on both pages. Throws where they differ, and tells what happened in `events`. */
export async function play(course: Course, stage: Stage, events: string[]): Promise<void> {
  const { calm, shaken } = stage;
  const readers = [calm, shaken];
  count += 1;
  const title = `Session ${count}`;
  // Counted at the calm one only. It holds for both, as long as they have gone through the same
  // courses before.
  const runsBefore = (await calm.backend.countAttempts()).length;

  const both = async (event: string, act: (reader: Reader) => Promise<void>) => {
    events.push(event);
    await Promise.all(readers.map(act));
  };
  const shake = async (mishap: Mishap | null, when: string) => {
    if (!mishap) return;
    events.push(`  ${when}: ${mishap}`);
    await shaken.suffer(mishap, title);
  };
  const compare = async () => {
    // Reads both sides anew at each try, since either may still be catching up. It fails only if
    // they differ until the time is over.
    await expect(async () => {
      const expected = await calm.read(title);
      for (const seen of await shaken.readAllTabs(title)) expect(seen).toBe(expected);
    }).toPass({ timeout: CATCH_UP_MS });
  };

  await both(`begins a session (${course.mode})`, (reader) => reader.begin(course.mode));
  const say = async (index: number) => {
    const { message, file } = course.tasks[index] as Task;
    const [script = []] = scriptsOf(course, index, title);
    await both(`says: ${message}${file ? ` (with ${file})` : ''}`, async (reader) => {
      // The script must be there before the message, which begins the run that it is for.
      await scriptNextRun(reader.backend.address, script);
      if (file) await reader.attach(file);
      await reader.say(message);
    });
  };
  let isSaid = false;
  for (const [index, { scenes, ending }] of course.tasks.entries()) {
    if (!isSaid) await say(index);
    isSaid = false;

    const reach = async (
      { kind, mishaps }: Task['ending'] | Task['scenes'][number],
      mark: string,
      isEdited = false,
    ) => {
      await shake(mishaps.atWork, 'meanwhile');
      await both(`sees: ${kind} ${mark}`, (reader) => reader.expectToSee(mark));
      await compare();
      // Edited before the mishap at rest, so that the mishap also tests whether the edit is kept.
      if (isEdited) await both('edits the plan', (reader) => reader.editPlan());
      await shake(mishaps.atRest, 'then');
      await compare();
    };
    let attempts = 1;
    for (const [place, scene] of scenes.entries()) {
      await reach(scene, markOf(index, place), scene.kind === 'plan' && scene.isEdited);
      if (scene.kind === 'restart') {
        attempts += 1;
        // The first restart makes this 2 and so takes list 1, the one that follows the first
        // restart in the script.
        const script = scriptsOf(course, index, title)[attempts - 1] ?? [];
        await both('sees the backend restart', async (reader) => {
          await reader.backend.restart();
          await scriptNextRun(reader.backend.address, script);
          await reader.expectToSee('Resume');
        });
        await compare();
        await shake(scene.mishaps.atRest, 'then');
        await compare();
      }
      await both(`responds to the ${scene.kind}`, (reader) => reader.respondTo(scene));
    }
    await reach(ending, markOf(index, scenes.length));
    const isOver = ending.kind === 'answer' || ending.kind === 'failure';
    // Only the shaken backend restarts, and only after the task is over, so this adds no attempt
    // to those expected below.
    if (isOver && ending.isFollowedByRestart) {
      events.push('  then: its backend restarts');
      await shaken.backend.restart();
      await compare();
    }
    if (ending.kind !== 'stopped') continue;
    if (course.tasks[index + 1]?.isEarly) {
      // The next message is sent while this task is still waiting, and `isSaid` keeps the loop
      // from sending it again.
      await say(index + 1);
      isSaid = true;
      await shake(ending.mishaps.atWork, 'while it waits');
      await compare();
    }
    await both('stops the task', (reader) => reader.stop());
    await both('sees its end', (reader) => reader.expectToSee(markOf(index, scenes.length + 1)));
    // With an early message the next task may already be at work, so the comparison is left to its
    // first mark.
    if (!isSaid) await compare();
  }

  // One for each message, begun again only after a restart.
  const expected = course.tasks.map(
    ({ scenes }) => 1 + scenes.filter(({ kind }) => kind === 'restart').length,
  );
  for (const { backend } of readers) {
    const attempts = (await backend.countAttempts()).slice(runsBefore);
    expect(attempts).toEqual(expected);
  }
}
