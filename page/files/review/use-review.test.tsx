// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest';
import {
  getPageTabStore,
  selectSessionPreview,
  usePageTabStore,
} from '#page/foundation/tabs/page-tab-store.ts';
import type { ReviewTab } from '#page/foundation/tabs/preview-tabs.ts';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { showComponents } from '#page/testing/components.ts';
import { findLatestTaskId } from './latest-task.ts';
import type { ReviewFile } from './review-file.ts';
import { type Composer, useComposer } from './use-composer.ts';
import { useSelectedFile } from './use-selected-file.ts';

/**
 * Holds just an id and a path, the id being the path unless given; the cast hides that the other
 * fields are absent.
 */
const file = (path: string, id = path) => ({ id, path }) as ReviewFile;

/**
 * Assigned on each render, so a test can read what the hook returned last.
 */
let shown: string | undefined;
function Files({ files }: { files: ReviewFile[] }) {
  shown = useSelectedFile(files, { scope: 'project', focusRequestId: 0 }).selected?.path;
  return null;
}

const tabOf = () => selectSessionPreview(getPageTabStore()).tabs[0] as ReviewTab;
let composer: Composer;
/**
 * Subscribing renders this again when the preview changes, which gives a composer that knows the
 * new drafts. Calls must go through the variable each time, as an older composer still holds the
 * drafts of its own render.
 */
function Comments() {
  usePageTabStore(selectSessionPreview);
  composer = useComposer(tabOf(), { file: file('a'), identity: null });
  return null;
}

test('the file that is read stays selected as long as it is listed', async () => {
  const { render } = showComponents();
  await render(<Files files={[file('b')]} />);
  await render(<Files files={[file('a'), file('b')]} />);
  expect(shown).toBe('b');
  // The ids are new while the paths stay, so the selection has to follow the path.
  await render(<Files files={[file('a', 'git:a'), file('b', 'git:b')]} />);
  expect(shown).toBe('b');
  await render(<Files files={[file('a')]} />);
  expect(shown).toBe('a');
});

test('what is half-written outlasts a look at another tab, and an edit of another comment', async () => {
  const { openReviewPreview, removeSessionPreviewProject, setSessionPreviewProject } =
    getPageTabStore();
  setSessionPreviewProject('p');
  // The store outlives the test, so its project is taken out again.
  onTestFinished(() => removeSessionPreviewProject('p'));
  openReviewPreview();
  const { render, run } = showComponents();
  await render(<Comments />);
  await run(() => composer.open(null));
  await run(() => composer.type('Too long'));
  await run(() => composer.save());
  await run(() => composer.open(null));
  await run(() => composer.type('And the na'));

  // Unmounting drops the hook's own state but not the draft in the store, which is why the text
  // returns and takesFocus is false.
  await render(null);
  await render(<Comments />);
  expect(composer).toMatchObject({ draft: { text: 'And the na' }, takesFocus: false });

  const [comment] = tabOf().reviewComments;
  // The edit is put after the unfinished draft, so it is the one shown; saving removes it and
  // brings the other back.
  await run(() => comment && composer.edit(comment));
  await run(() => composer.type('Much too long'));
  await run(() => composer.save());
  expect(tabOf().reviewComments).toMatchObject([{ body: 'Much too long' }]);
  expect(composer.draft?.text).toBe('And the na');
  // The draft that came back has no editedId, so this save adds a second comment.
  await run(() => composer.save());
  expect(tabOf().reviewComments).toHaveLength(2);
  expect(composer.draft).toBeNull();
});

test('a review moves on to the next task once that has changed a file', () => {
  // A run made without paths has an empty file list; the cast hides the fields that are left out.
  const task = (...paths: string[]) =>
    ({
      fileList: paths.map((path) => ({ name: path, path })),
      taskAssigning: [],
      taskInfo: [],
      taskRunning: [],
      messages: [],
    }) as unknown as ChatTask;
  expect(findLatestTaskId({})).toBe('');
  expect(findLatestTaskId({ '1-a': task(), '2-b': task() })).toBe('2-b');
  expect(findLatestTaskId({ '2-b': task('b.txt'), '1-a': task('a.txt'), '3-c': task() })).toBe(
    '2-b',
  );
  expect(findLatestTaskId({ '2-b': task('b.txt'), '3-c': task('c.txt') })).toBe('3-c');
});
