import type { MarkdownScreen } from '#page/kit/markdown/markdown-in-browser.tsx';
import { startMeasuredScreen } from '#page/testing/screen.ts';
import type { Bench } from '../../bench.mjs';

declare const markdown: MarkdownScreen;

const CHAPTER = `## Chapter

The **draft** compares [three regions](https://example.com) and names two figures that don't fit; I
checked them against \`sales.csv\`, and nothing else has changed since Monday, as [the minutes][m] say.

1. North grew by 12 %
   - mostly through renewals
2. South lost *two* contracts

| Region | Revenue | Remark |
| --- | ---: | --- |
| North | 1,204,500 | Renewals came early |
| South | 860,000 | Two contracts ended |

> Until then, a small contract for maintenance goes on.

\`\`\`ts
export function sum(values: number[]): number {
  let total = 0;
  for (const value of values) total += value;
  return total;
}
\`\`\`

`;
const LENGTH = 200_000;
const CHAPTERS = CHAPTER.repeat(Math.ceil(LENGTH / CHAPTER.length)).slice(0, LENGTH);
const CODE = `\`\`\`ts\n${'  total += values[index] * 2; // and so on\n'.repeat(5000)}`.slice(
  0,
  LENGTH,
);

/** The longest delay between frames while a text streams in. */
export async function measure({ figure, median }: Bench): Promise<void> {
  // Frames follow each other immediately, so that only their work is measured and not the wait for
  // the screen.
  const switches = ['--disable-frame-rate-limit', '--disable-gpu-vsync'];
  const screen = await startMeasuredScreen('kit/markdown/markdown-in-browser.tsx', switches);
  try {
    for (const [name, text] of Object.entries({ 'an answer': CHAPTERS, 'a code block': CODE })) {
      figure({
        name: `longest frame while ${name} of 200 KB streams in`,
        value: await median(3, async () => {
          const page = await screen.open();
          const longest = await page.evaluate(streamIn, text, CHAPTER);
          await page.close();
          return longest;
        }),
        unit: 'ms',
        atMost: 50,
      });
    }
  } finally {
    await screen.close();
  }
}

/**
 * Runs in the page, which has already shown an answer, so that the fonts are loaded. The last two
 * seconds include the work that is done once the text is complete.
 */
async function streamIn(text: string, before: string): Promise<number> {
  const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  const pieces = 400;
  let longest = 0;
  markdown.show({ content: before, enableTypewriter: false });
  await new Promise((resolve) => setTimeout(resolve, 300));
  let last = await nextFrame();
  let end = Infinity;
  for (let piece = 1; last < end; piece++) {
    if (piece <= pieces) {
      const content = text.slice(0, Math.ceil((text.length * piece) / pieces));
      markdown.show({ content, enableTypewriter: false });
    } else if (end === Infinity) {
      end = last + 2000;
    }
    const now = await nextFrame();
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}
