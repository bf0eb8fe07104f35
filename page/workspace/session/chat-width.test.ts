/*
 * Checks the chat's width limit between its two bounds, below the minimum and above the maximum.
 */
import { expect, test } from 'vitest';
import { maxChatWidth } from './chat-width.ts';

// 1000 - 40 - 320 = 640 fits, 1000 - 360 - 320 = 320 is raised to 360, and 1400 - 40 - 320 = 1040
// is cut to 680.
test.each([
  [1000, 40, 640],
  [1000, 360, 360],
  [1400, 40, 680],
])(
  'in a row of %d px with a side panel of %d px the chat is at most %d px wide',
  (row, panel, limit) => {
    expect(maxChatWidth(row, panel)).toBe(limit);
  },
);
