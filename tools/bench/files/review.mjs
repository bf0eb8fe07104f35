import { asWebUser } from '../web/web-user.mjs';

const FILES = 500;
const LINES = 2000;

/**
 * How long it takes to show a run's changes, and how smoothly they scroll.
 * @param {import('../../bench.mjs').Bench} bench
 */
export async function measureReview({ env, figure, median }) {
  await asWebUser(env, async ({ page }) => {
    await page.setViewport({ width: 1280, height: 800 });
    await changeFiles(page);

    /** @type {number[]} */
    const late = [];
    const opening = await median(3, async () => {
      // After a reload, neither the review nor its editor is loaded.
      await page.reload();
      const time = await page.evaluate(openReview);
      late.push(await scrollChanges(page));
      await page.locator(button('Close tab')).click();
      return time;
    });
    figure({ name: `review of ${FILES} files`, value: opening, unit: 'ms', atMost: 1000 });
    figure({
      name: 'frames dropped while its changes scroll',
      value: await median(late.length, () => late.pop() ?? Number.NaN),
      unit: '',
      atMost: 0,
    });
  });
}

/** An approval doesn't at first, as they may have been meant for what stood in its place. */
const takesClicks = (/** @type {Element} */ element) =>
  getComputedStyle(element).pointerEvents !== 'none';
const button = (/** @type {string} */ name) => `::-p-aria([name="${name}"][role="button"])`;

/** @param {import('puppeteer-core').Page} page */
async function changeFiles(page) {
  const answers = (/** @type {number} */ count) =>
    page.waitForFunction(
      (wanted) => document.body.textContent.split('No model was used').length > wanted,
      {},
      count,
    );
  const run = async (/** @type {string} */ command) => {
    await page.locator('[role=textbox][contenteditable=true]').click();
    await page.keyboard.type(`Run \`${command}\``);
    await page.keyboard.press('Enter');
    await page.locator(button('Approve once')).filter(takesClicks).click();
  };
  await page.locator(button('New')).click();
  await run(`seq ${LINES} | tee $(seq -f %g.txt ${FILES}) > /dev/null`);
  await answers(1);

  const turnOn = button('Turn on version history');
  await page.locator('[aria-label^="Current Space"]').click();
  await page.locator(turnOn).click();
  await page.locator(`[role=alertdialog] ${turnOn}`).click();
  await page.waitForFunction(() => document.body.textContent.includes('Version history is on.'));
  await page.waitForFunction(() => !document.querySelector('[role=alertdialog]'));
  await run('sed -i s/0$/zero/ *.txt');
  await answers(2);
}

/** Runs in the page. Returns the time from the click to the first marked change. */
async function openReview() {
  const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  const findButton = () =>
    [...document.querySelectorAll('button')].findLast((one) => one.textContent === 'Review');
  while (!findButton()) await nextFrame();
  await new Promise((resolve) => setTimeout(resolve, 2000));
  const startedAt = performance.now();
  findButton()?.click();
  while (!document.querySelector('[role=tabpanel] .line-insert')) await nextFrame();
  return performance.now() - startedAt;
}

/**
 * Returns the number of late frames.
 * @param {import('puppeteer-core').Page} page
 */
async function scrollChanges(page) {
  await new Promise((resolve) => setTimeout(resolve, 1000));
  const lines = page.locator('[role=tabpanel] .editor.modified .view-lines');
  const top = () => lines.map((element) => element.getBoundingClientRect().top).wait();
  const topBefore = await top();
  await lines.hover();
  const counting = page.evaluate(countLateFrames);
  for (let turn = 0; turn < 60; turn++) await page.mouse.wheel({ deltaY: 60 });
  const late = await counting;
  if ((await top()) === topBefore) throw new Error('Nothing scrolls');
  return late;
}

/** Runs in the page. */
async function countLateFrames() {
  /** @returns {Promise<number>} */
  const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  let late = 0;
  let last = await nextFrame();
  for (let frame = 0; frame < 90; frame++) {
    const now = await nextFrame();
    if (now - last > 25) late++;
    last = now;
  }
  return late;
}
