// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest';
import { i18n } from '#page/foundation/texts/translation.ts';
import type { RunStatusNode } from '#page/run-engine/events/index.ts';
import { showComponents } from '#page/testing/components.ts';
import { TimelineReader } from '../../run-reader/index.ts';
import { TrajectoryRun } from './trajectory-run.tsx';

/**
 * The summary of a run_status node is a translated text, so this single node is enough to show
 * whether the log follows the language.
 */
const ENDED: RunStatusNode = {
  kind: 'run_status',
  status: 'completed',
  id: 'end',
  eventId: 'end',
  projectId: 'session',
  runId: 'run',
  createdAt: '2026-01-01T00:00:00Z',
  runSequence: 1,
  cloudCursor: null,
  eventType: 'run.completed',
  legacyStep: null,
};

test('the detailed log changes its language at once', async () => {
  // The i18n instance outlives the test, so the language is set back even when an expectation
  // fails.
  onTestFinished(async () => void (await i18n.changeLanguage('en-US')));
  const { render, run } = showComponents();
  const [shown] = new TimelineReader().buildTimelineRuns([ENDED]);
  await render(shown && <TrajectoryRun run={shown} isPaused={false} />);
  expect(document.body.textContent).toContain('Run status');
  // No new props are passed, so the German text can only come from components that redraw on the
  // language change itself.
  await run(() => i18n.changeLanguage('de'));
  expect(document.body.textContent).toContain('Aufgabenstatus');
});
