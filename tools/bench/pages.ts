/*
 * Measures how long an agent's tools take to click, type and open a page when the page itself
 * reacts at once. A small local site serves a form, and a browser with a debugging port is started
 * for the agent to work in. The tools are called as an agent would call them: opening the page
 * yields a text, and the references found in it tell the later calls which element to use.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ChatRunRequest } from '#api/backend.ts';
import { startBrowser } from '#host/platform/drawn-over-page/layer-in-browser.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { Browsers } from '../../standalone/agent-backend/work/tools/browsers/browsers.ts';
import {
  openPageAgent,
  refsOf,
} from '../../standalone/agent-backend/work/tools/pages/testing/page-agent.ts';
import type { Bench } from '../bench.mjs';
import { freePort } from '../services.mjs';

const TIMES = 9;
/** Counts clicks and repeats what is typed. */
const PAGE = `<!doctype html><title>Order</title><label>Name <input oninput="said.textContent = value"></label>
  <button onclick="count.textContent++">Add</button><p id=count>0</p><p id=said></p>
  ${'<p>A paragraph of some length</p>'.repeat(100)}`;

/** How long agents wait for pages that react at once. */
export async function measure({ env, figure, median }: Bench): Promise<void> {
  // Code that reads the environment directly gets the benchmark's values too. This has to come
  // before the browser starts.
  Object.assign(process.env, env);
  const folder = await mkdtemp(join(tmpdir(), 'quelix-bench-'));
  const site = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html').end(PAGE);
  });
  const url = `http://127.0.0.1:${await listenOnLoopback(site)}`;
  const port = await freePort();
  const browser = await startBrowser([`--remote-debugging-port=${port}`]);
  // The browser is already running and is reached through its port. Nothing here comes from a
  // chat, so the request is empty.
  const browsers = new Browsers({} as ChatRunRequest, [{ port }]);
  const use = openPageAgent({ browsers, folder });
  // The time covers the whole tool call, including whatever the tool waits for after its action.
  const timeOf = async (tool: string, input: object) => {
    const startedAt = performance.now();
    await use(tool, input);
    return performance.now() - startedAt;
  };
  try {
    const page = await use('open_page', { url });
    const [button] = refsOf(page, 'Add');
    const [field] = refsOf(page, 'Name');
    // The steps run in this order. Opening the page again comes last, so clicking and typing still
    // act on the page that the references were taken from.
    const steps = [
      { name: 'Click on a page', tool: 'click', input: { ref: button }, atMost: 300 },
      {
        name: 'Typing on a page',
        tool: 'type_text',
        input: { ref: field, text: 'Ann' },
        atMost: 300,
      },
      { name: 'Opening a page', tool: 'open_page', input: { url }, atMost: 400 },
    ];
    for (const { name, tool, input, atMost } of steps) {
      figure({ name, value: await median(TIMES, () => timeOf(tool, input)), unit: 'ms', atMost });
    }
  } finally {
    // The tools let go of the browser while it still runs. The site and the folder are cleared
    // away after it has closed.
    await browsers.leave();
    await browser.close();
    site.close();
    await rm(folder, { recursive: true });
  }
}
