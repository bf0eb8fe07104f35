/*
 * Trial task that turns a table of sales into a page with a bar chart. The recording reads the
 * table and writes a finished page, with a write that is cut off before the whole one. The check
 * wants the three totals, something to draw bars with, and no address on the internet.
 */
import assert from 'node:assert/strict';
import { call, cut, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

/**
 * The widths are in proportion to the best month: 470 euros are 300 wide, so 330 are 330 / 470 *
 * 300, or 211.
 */
const PAGE = `<!doctype html>
<title>Sales by month</title>
<h1>Sales by month</h1>
<svg viewBox="0 0 400 130" role="img" aria-label="Sales by month in euros" font-size="12">
  <rect y="10" width="211" height="25" fill="teal" /><text x="215" y="27">January 330.50</text>
  <rect y="50" width="300" height="25" fill="teal" /><text x="305" y="67">February 470.00</text>
  <rect y="90" width="211" height="25" fill="teal" /><text x="215" y="107">March 330.00</text>
</svg>
`;
const writePage = call('write_file', { path: 'chart.html', content: PAGE });

export const chartSales: Task = {
  messages: [
    'Turn sales.csv into chart.html: a bar for each month with its total in euros. It must work without the internet.',
  ],
  check({ files }) {
    const { 'chart.html': page = '' } = files;
    // Point or comma will do, and 330.5 as well as 330.50.
    for (const total of [/330[.,]50?\b/, /470\b/, /330\b/]) assert.match(page, total);
    assert.match(page, /<(svg|canvas|div|td)\b/);
    // Only src and href count, so the xmlns address of an svg is allowed.
    assert.doesNotMatch(page, /(src|href)=["']?(https?:)?\/\//, 'The page needs the internet');
  },
  recording: [
    call('read_file', { path: 'sales.csv' }),
    [cut(writePage), writePage],
    say('chart.html shows the totals: February was the best month with 470 euros.'),
  ],
};
