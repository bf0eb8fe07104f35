/*
 * Measures three costs of a theme: compiling it, finding one that is already compiled, and
 * applying it to a page. The first two run in this process, the third in a browser that is
 * launched for it. A shared counter supplies a different contract for each compilation and each
 * redraw, while the lookup keeps asking for the same one.
 */
import puppeteer from 'puppeteer-core';
import { findBrowserPath } from '#host/platform/browser-places.mjs';
import { buildThemeContract } from '#page/kit/theme/build-contract.ts';
import { compileTheme } from '#page/kit/theme/compiler.ts';
import { THEME_CATALOG } from '#page/kit/theme/contract.ts';
import { getCompiledTheme } from '#page/kit/theme/theme.ts';
import type { Bench } from '../../bench.mjs';

const themes = Object.keys(THEME_CATALOG.light);

/** How long it takes to compile a new theme, to find a known one, and to redraw the page. */
export async function measure({ env, figure, median }: Bench): Promise<void> {
  let turn = 0;
  // Light and dark take turns, and the theme moves on with them: turn 1 is light with the theme at
  // index 1, turn 2 is dark with index 2. The remainder leads back to index 0 after the last
  // theme.
  const nextContract = () => {
    turn++;
    const mode = turn % 2 ? 'light' : 'dark';
    return buildThemeContract(mode, { themeId: themes[turn % themes.length] });
  };

  figure({
    name: 'compile a theme',
    value: await median(25, () => timeOf(() => compileTheme(nextContract(), THEME_CATALOG))),
    unit: 'ms',
    atMost: 50,
  });

  const known = buildThemeContract('light');
  // Compiles the theme once outside the measurement, so the timed calls only look it up.
  getCompiledTheme(known);
  figure({
    name: 'find a compiled theme',
    value: await median(25, () => timeOf(() => getCompiledTheme(known))),
    unit: 'ms',
    atMost: 1,
  });

  // Chromium refuses to start as root with its sandbox, so it is turned off for that user alone.
  // On Windows getuid doesn't exist, and the list stays empty.
  const browser = await puppeteer.launch({
    executablePath: findBrowserPath({ env, platform: process.platform }) ?? '',
    env,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  try {
    const page = await browser.newPage();
    await page.setContent(
      `<style>
        body { background: var(--ds-neutral-subtle-default); }
        i { color: var(--ds-ink-default-default); border: 1px solid var(--ds-hairline-default-default); }
      </style>${'<i>text</i> '.repeat(2000)}`,
    );
    figure({
      name: 'draw a page of 2,000 elements in another theme',
      value: await median(15, () =>
        page.evaluate(
          async (variables) => {
            // Waiting for a frame first keeps work left over from the previous theme out of this
            // time. The variables were already compiled in Node before the call, so that isn't
            // included either.
            const nextFrame = () => new Promise(requestAnimationFrame);
            await nextFrame();
            const start = performance.now();
            for (const [name, value] of variables) {
              document.documentElement.style.setProperty(name, value);
            }
            // Forces layout and styles to be updated.
            document.body.getBoundingClientRect();
            // Covers setting the variables, styles and layout, but not the painting that follows.
            return performance.now() - start;
          },
          Object.entries(getCompiledTheme(nextContract()).cssVariables),
        ),
      ),
      unit: 'ms',
      atMost: 100,
    });
  } finally {
    await browser.close();
  }
}

/**
 * Only suits synchronous work: a promise returned by the function is not awaited, so its time
 * would be missing.
 */
function timeOf(run: () => unknown): number {
  const start = performance.now();
  run();
  return performance.now() - start;
}
