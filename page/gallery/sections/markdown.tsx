/*
 * Shows the Markdown renderer with two fixed texts: an ordinary answer and a collection of awkward
 * input. The answer appears in the default, compact and document profiles, the hard cases in the
 * default one. The Stream button replays the answer in the first column by growing a prefix of it
 * on a timer; the other copies get their full text and have the typewriter off.
 */
import { useEffect, useState } from 'react';
import { Button } from '#page/kit/components/button.tsx';
import { DocumentWidthContainer, MarkDown } from '#page/kit/markdown/index.ts';

/**
 * Encoding matters twice: a raw # in the colours would start a URL fragment, and raw spaces would
 * end the image address in the Markdown of ANSWER. Parentheses are not encoded by
 * encodeURIComponent, so an unbalanced one in the drawing would break that address too.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="640" height="200"><rect width="640" height="200" fill="#cfd8e6"/><path d="M0 170 160 70l90 60 130-90 260 130v30H0z" fill="#5b7cab"/></svg>',
)}`;

/**
 * Inside this template literal, backticks are escaped and the doubled backslash in the split call
 * leaves a visible \n in the rendered code sample.
 */
const ANSWER = `# Quarterly report

The **draft** is ready: it compares the [three regions](https://example.com) and names the *two* figures that don't fit. I checked them against \`sales/2025-q3.csv\` and the notes in [the minutes](notes/minutes.md); nothing else changed since Monday.

## What I found

1. North grew by 12 %, mostly through renewals.
2. South lost two contracts:
   - the port authority, whose budget was cut in July
   - a bakery chain
     - which may come back in spring
3. West stayed where it was.

- [x] Compare the regions
- [ ] Ask Maria about the contracts

| Region | Revenue | Change | Remark |
| --- | ---: | :---: | --- |
| North | 1,204,500 | +12 % | Renewals came in two weeks early, which moves some of it into this quarter |
| South | 860,000 | −7 % | Two contracts ended |
| West | 912,340 | 0 % | |

> The port authority told us that it will ask for offers again next year. Until then, a small contract for maintenance goes on.
>
> > Keep it warm.

### How to run it again

\`\`\`ts title=report.ts
import { readFile } from 'node:fs/promises';

/** Adds up the revenue by region. */
export async function sumByRegion(path: string): Promise<Map<string, number>> {
  const sums = new Map<string, number>();
  for (const line of (await readFile(path, 'utf8')).split('\\n').slice(1)) {
    const [region = '', revenue] = line.split(',');
    sums.set(region, (sums.get(region) ?? 0) + Number(revenue));
  }
  return sums;
}
\`\`\`

\`\`\`
$ node report.ts sales/2025-q3.csv --format table --out report.md --and-a-parameter-that-makes-the-line-long
\`\`\`

---

Press <kbd>Ctrl</kbd> + <kbd>K</kbd>, then look for ==report==. H<sub>2</sub>O, 10<sup>3</sup>, ~~struck out~~, <mark>marked</mark>.

![Two hills](${PICTURE})
`;

const HARD_CASES = `A long word: Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft, and an address: https://example.com/a/very/long/path/that/does/not/end/where/anyone/would/expect/it/to/end?with=a&long=query

يكتب الفريق التقرير كل أسبوع، ثم يرسله إلى **المدير** قبل الظهر.

- العنصر الأول
- العنصر الثاني مع \`code\`

> اقتباس قصير من الاجتماع

報告書は金曜日の正午までに完成します。表と図は別のファイルにあります。

| Path | First column that has many words in it so that it must break | Second such column, with a few words more | Third | Fourth | Fifth | Sixth |
| --- | --- | --- | --- | --- | --- | --- |
| \`/home/anna/projects/quarterly/sales/2025/north.csv\` | a | b | 1,000,000 | 2,000,000 | 3,000,000 | https://example.com/x/y/z |

<details><summary>More about it</summary>

Hidden **until** it is opened.

</details>

\`\`\`python
${Array.from({ length: 40 }, (_, line) => `total_${line} = ${line} * 2  # line ${line + 1}`).join('\n')}
\`\`\`

#### Fourth
Text.
##### Fifth
Text.
`;

export default function Markdown() {
  // Starts at the full length, so nothing streams until the button sets it to 0.
  const [length, setLength] = useState(ANSWER.length);
  const isStreaming = length < ANSWER.length;
  // The effect depends on the boolean, not on length, so one interval serves a whole run instead
  // of being rebuilt at each tick. Pressing the button during a run just rewinds the text under
  // the same timer.
  useEffect(() => {
    if (!isStreaming) return;
    // The updater form is needed because this closure keeps the length of the render that started
    // it. A text of 1000 characters would take 42 ticks, about 2.5 seconds, and end at 1008; slice
    // tolerates the excess.
    const timer = setInterval(() => setLength((last) => last + 24), 60);
    return () => clearInterval(timer);
  }, [isStreaming]);

  return (
    <div className="grid grid-cols-2 items-start gap-8 max-lg:grid-cols-1">
      <div className="flex min-w-0 flex-col items-start gap-4">
        <Button size="sm" variant="secondary" onClick={() => setLength(0)}>
          Stream
        </Button>
        <MarkDown content={ANSWER.slice(0, length)} speed={3} enableTypewriter={isStreaming} />
      </div>
      <div className="flex min-w-0 flex-col gap-8">
        <MarkDown content={HARD_CASES} enableTypewriter={false} />
        <div className="rounded-card border border-ds-hairline-default-default p-card-inset">
          <MarkDown content={ANSWER} enableTypewriter={false} profile="compact" />
        </div>
      </div>
      <DocumentWidthContainer className="col-span-full">
        <MarkDown
          content={ANSWER}
          enableTypewriter={false}
          profile="document"
          contentBasePath="/"
        />
      </DocumentWidthContainer>
    </div>
  );
}
