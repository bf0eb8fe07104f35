import { asWebUser } from './web/web-user.mjs';

const ENTRIES = 300;

/**
 * How long the settings of a Space with very many entries take to open, and to react to each letter
 * typed.
 * @param {import('../bench.mjs').Bench} bench
 */
export async function measure({ env, figure, median }) {
  await asWebUser(env, async ({ page, addresses }) => {
    const spaceId = await makeSpace(page, addresses);
    const settings = `${addresses.page}/home?section=spaces&spaceId=${spaceId}&spaceTab=`;
    await page.goto(`${settings}projects`);
    // Opening the tab for the first time loads its code.
    await timeToOpen(page);
    const opening = await median(5, () => timeToOpen(page));
    figure({ name: `profile of ${ENTRIES} entries`, value: opening, unit: 'ms', atMost: 300 });

    const letter = () => timeLetter(page);
    await (await page.waitForSelector('#space-settings-identity input'))?.focus();
    const name = await median(15, letter);
    figure({ name: "letter of the profile's name", value: name, unit: 'ms', atMost: 32 });
    // Rows that are out of sight aren't drawn.
    await page.$eval('#space-settings-agents', (section) => void section.scrollIntoView());
    await (await page.waitForSelector('#space-settings-agents [data-row="0"] button'))?.click();
    await page.waitForSelector('[role=dialog] input:focus');
    const id = await median(15, letter);
    figure({ name: 'letter of the id of an agent', value: id, unit: 'ms', atMost: 32 });
  });
}

/**
 * @param {import('puppeteer-core').Page} page
 * @param {Record<'backend' | 'cloud', string>} addresses
 * @returns {Promise<string>}
 */
async function makeSpace(page, { backend, cloud }) {
  const { capability, token } = await page.evaluate(() => ({
    capability: /** @type {any} */ (globalThis).quelixSettings.localCapability,
    token: JSON.parse(localStorage.getItem('auth-storage') ?? '{}').state.token,
  }));
  const headers = {
    'Content-Type': 'application/json',
    'X-Quelix-Local-Capability': capability,
    Authorization: `Bearer ${token}`,
  };
  /**
   * @param {string} method
   * @param {string} address
   * @param {object} [body]
   */
  const send = async (method, address, body) => {
    const response = await fetch(address, { method, headers, body: body && JSON.stringify(body) });
    if (!response.ok) throw new Error(await response.text());
    return response.json();
  };
  const { id } = await send('POST', `${cloud}/api/v1/spaces`, { name: 'Kitchen' });
  const profile = `${backend}/spaces/${id}/workspace-configuration`;
  const user = { email: 'ann@example.test' };
  const { version, document } = await send('GET', `${profile}?email=${user.email}`);
  /** @param {(number: number) => object} make */
  const many = (make) => Array.from({ length: ENTRIES / 3 }, (_, number) => make(number));
  document.spec.agents = many((number) => ({
    id: `agent_${number}`,
    role: 'worker',
    modelProfile: 'default',
  }));
  document.spec.skills = many((number) => ({
    ref: `registry://skills/skill-${number}@1.0.0`,
    assignTo: [`agent_${number}`, 'agent_0'],
  }));
  document.spec.environment = {
    variables: many((number) => ({ name: `KEY_${number}`, required: true, sensitive: true })),
  };
  await send('PUT', profile, { ...user, expected_version: version, document });
  return id;
}

/**
 * Returns the time from the click on the tab until the last section appears, in milliseconds.
 * @param {import('puppeteer-core').Page} page
 */
async function timeToOpen(page) {
  await (await page.waitForSelector('#space-detail-tab-projects'))?.click();
  await page.waitForFunction(() => !document.querySelector('#space-settings-agents'));
  const time = page.evaluate(
    () =>
      new Promise((resolve) => {
        const startedAt = performance.now();
        document.getElementById('space-detail-tab-workspace-profile')?.click();
        const look = () => {
          const isThere = document.querySelector('#space-settings-mcp-servers');
          if (isThere) resolve(performance.now() - startedAt);
          else requestAnimationFrame(look);
        };
        look();
      }),
  );
  return Number(await time);
}

/**
 * Returns the time from a key press until its letter is painted, in milliseconds.
 * @param {import('puppeteer-core').Page} page
 */
async function timeLetter(page) {
  // Listens before the key is pressed.
  const painted = await page.evaluateHandle(() => ({
    time: new Promise((resolve) => {
      const measure = (/** @type {KeyboardEvent} */ { timeStamp }) =>
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)));
      addEventListener('keydown', measure, { once: true, capture: true });
    }),
  }));
  await page.keyboard.press('x');
  return Number(await painted.evaluate(({ time }) => time));
}
