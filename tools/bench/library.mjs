import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';
import { asWebUser } from './web/web-user.mjs';

const SKILLS = 500;
const NOTES = 5000;

/**
 * How long the lists of skills and memories take to open and to search.
 * @param {import('../bench.mjs').Bench} bench
 */
export async function measure({ env, figure, median }) {
  await asWebUser(env, async ({ page, addresses }) => {
    await seedNotes(page, addresses);
    await importSkills(page, addresses);
    await page.goto(`${addresses.page}/home?section=settings&tab=settings`);
    for (const [section, count, item, last] of /** @type {const} */ ([
      ['Skills', SKILLS, 'skill', `skill ${SKILLS - 1}`],
      ['Memory', NOTES, 'note', `note ${NOTES - 1}`],
    ])) {
      // Opening the section for the first time loads its code.
      await timeToOpen(page, section, `${item} 1`);
      const opening = await median(5, async () => {
        await timeToOpen(page, 'Settings', 'Language');
        return timeToOpen(page, section, `${item} 1`);
      });
      figure({ name: `list of ${count} ${item}s`, value: opening, unit: 'ms', atMost: 300 });
      const search = await median(5, () => timeToFind(page, last));
      figure({ name: `search in ${count} ${item}s`, value: search, unit: 'ms', atMost: 100 });
    }
  });
}

/**
 * @param {import('puppeteer-core').Page} page
 * @param {Record<'page' | 'backend', string>} addresses
 */
async function importSkills(page, addresses) {
  const archive = new ZipFile();
  for (let number = 0; number < SKILLS; number++) {
    const text = `---\nname: skill ${number}\ndescription: Does ${number} things\n---\nDo it`;
    archive.addBuffer(Buffer.from(text), `${number}/SKILL.md`);
  }
  archive.end();
  const form = new FormData();
  form.set('file', new Blob([new Uint8Array(await buffer(archive.outputStream))]), 'skill.zip');
  const capability = await page.evaluate(
    () => /** @type {any} */ (globalThis).quelixSettings.localCapability,
  );
  const response = await fetch(`${addresses.backend}/skills/import`, {
    method: 'POST',
    headers: { 'X-Quelix-Local-Capability': capability },
    body: form,
  });
  const { success, error } = await response.json();
  if (!success) throw new Error(error);
}

/**
 * @param {import('puppeteer-core').Page} page
 * @param {Record<'page' | 'backend', string>} addresses
 */
async function seedNotes(page, addresses) {
  const userId = await page.evaluate(
    () => JSON.parse(localStorage.getItem('auth-storage') ?? '{}').state.user_id,
  );
  const notes = Array.from({ length: NOTES }, (_, number) => ({
    id: `note-${number}`,
    memory_id: `note-${number}`,
    scope_type: 'user',
    scope_id: String(userId),
    version: 1,
    content: `note ${number} is about tea, coffee and the things that belong to them`,
    kind: 'fact',
    source_trust: 'user_confirmed',
    created_by: 'user',
    created_at: NOTES - number,
    confirmed_by_user: true,
    pinned_by_user: false,
  }));
  await fetch(`${addresses.backend}/__control/reset`, {
    method: 'POST',
    body: JSON.stringify({ seed: { memory_notes: notes } }),
  });
}

/**
 * Returns the time from the click in the sidebar until the text appears, in milliseconds.
 * @param {import('puppeteer-core').Page} page
 * @param {string} section
 * @param {string} text
 */
async function timeToOpen(page, section, text) {
  const entry = await page.waitForSelector(`[role=navigation] button[aria-label="${section}"]`);
  if (!entry) throw new Error(`Nothing leads to ${section}`);
  const time = entry.evaluate(
    (button, wanted) =>
      new Promise((resolve) => {
        const startedAt = performance.now();
        /** @type {HTMLElement} */ (button).click();
        const look = () => {
          const isThere = document.querySelector('main')?.textContent.includes(wanted);
          if (isThere) resolve(performance.now() - startedAt);
          else requestAnimationFrame(look);
        };
        look();
      }),
    text,
  );
  return Number(await time);
}

/**
 * Returns the time until only the matches for the last letter are left, in milliseconds.
 * @param {import('puppeteer-core').Page} page
 * @param {string} text
 */
async function timeToFind(page, text) {
  const field = await page.waitForSelector('main input[enterkeyhint=search]');
  await field?.click({ count: 3 });
  await page.keyboard.type(text.slice(0, -1));
  // Listens before the key is pressed.
  const time = await page.evaluateHandle(() => ({
    found: new Promise((resolve) => {
      /** @param {number} since */
      const look = (since) => {
        const rows = document.querySelectorAll('main tbody tr:not([aria-hidden]), main li');
        if (rows.length === 1) resolve(performance.now() - since);
        else requestAnimationFrame(() => look(since));
      };
      addEventListener('keydown', ({ timeStamp }) => look(timeStamp), { once: true });
    }),
  }));
  await page.keyboard.type(text.slice(-1));
  const milliseconds = Number(await time.evaluate(({ found }) => found));
  await field?.click({ count: 3 });
  await page.keyboard.press('Backspace');
  return milliseconds;
}
