import fc from 'fast-check';
import { expect, test } from '../web-application.ts';
import { type Allowed, courses } from './course.ts';
import { play } from './play.ts';
import { Theatre } from './theatre.ts';

const ALLOWED: Allowed = {
  mishaps: [
    'reload',
    'second tab',
    'both tabs',
    'elsewhere',
    'cut',
    'lost answer',
    'slow backend',
    'cloud cut',
    'cloud lost answer',
  ],
  scenes: ['plan', 'question', 'approval', 'pause', 'restart'],
  endings: ['answer', 'failure', 'stopped', 'direct answer'],
  tasks: 2,
};

const playingMs = (Number(process.env.QUELIX_MIRROR_MINUTES) || 1 / 3) * 60_000;
/** Courses that hold. `npm run mirror` looks for others that don't yet. */
const KNOWN_SEED = 91001;
/** For finding the simplest course that fails as well. */
const SHRINKING_MS = 2 * 60_000;
/** No course is broken off, because it would go on beside the next one, on the same pages. */
const LONGEST_COURSE_MS = 10 * 60_000;

test('whatever happens to a page, it shows what an undisturbed one does', async ({
  browser,
  addresses,
}) => {
  test.setTimeout(playingMs + SHRINKING_MS + 2 * LONGEST_COURSE_MS);
  const firstSeed = Number(process.env.QUELIX_MIRROR_SEED) || KNOWN_SEED;
  const theatre = new Theatre(browser, addresses);
  const end = Date.now() + playingMs;
  /** The simplest one so far. */
  let failure: string | undefined;
  let shrinkingEnd = Infinity;

  const property = fc.asyncProperty(courses(ALLOWED), async (course) => {
    if (Date.now() > shrinkingEnd) return;
    const events: string[] = [];
    try {
      await play(course, await theatre.currentStage(), events);
    } catch (error) {
      shrinkingEnd = Math.min(shrinkingEnd, Date.now() + SHRINKING_MS);
      failure = [...events, '', error, '', await theatre.report()].join('\n');
      await theatre.clearStage();
      throw error;
    }
  });
  let seed = firstSeed;
  for (; !failure && Date.now() < end; seed += 1) {
    await fc.check(property, { seed, numRuns: 1, unbiased: true });
  }
  await theatre.clearStage();
  expect(failure, `Repeat it with: npm run mirror -- --seed ${seed - 1}`).toBeUndefined();
  console.log(`${seed - firstSeed} courses, from seed ${firstSeed}`);
});
