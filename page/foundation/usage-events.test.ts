/*
 * Checks that a listener which throws is logged while a later listener still gets the event, and
 * that a detached listener hears nothing more.
 */
import { expect, test, vi } from 'vitest';
import { subscribeAppEvents, trackFeatureUsed } from './usage-events.ts';

test('a reporter that fails disturbs neither the others nor the page', () => {
  const complain = vi.spyOn(console, 'error').mockReturnValue();
  const heard = vi.fn();
  // Subscribed first, so it throws before `heard` has its turn: the listeners run in the order
  // they were added.
  subscribeAppEvents(() => {
    throw new Error('offline');
  });
  const stop = subscribeAppEvents(heard);
  trackFeatureUsed('triggers', { action: 'create' });
  stop();
  trackFeatureUsed('triggers');
  expect(heard.mock.calls).toEqual([
    [
      {
        name: 'feature_used',
        properties: { feature: 'triggers', action: 'create' },
        timestamp: expect.any(Number),
      },
    ],
  ]);
  expect(complain).toHaveBeenCalledWith(
    '[appEvents] listener failed for feature_used:',
    expect.any(Error),
  );
});
