/*
 * Runs trial tasks against one backend and one browser, which all tasks share. Each task gets its
 * own folder, chat and, if it has a site, browser view. `carryOut` fills the folder, sends the
 * messages one after the other, and returns the answers together with the files before and after,
 * so that a task's check can compare them.
 */
import { existsSync } from 'node:fs';
import { cp, mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, relative, sep } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { ChatRunRequest } from '#api/backend.ts';
import type { ChatStep } from '#api/run-stream.ts';
import { listTree } from '#disk/list-tree.ts';
import {
  type AutomationBrowser,
  createAutomationBrowser,
  findBrowser,
} from '#host/platform/index.ts';
import { freePort } from '../../../tools/services.mjs';
import { type BackendProcess, bundleBackend } from './backend-process.ts';
import { Chat, type User } from './chat.ts';
import { openSite } from './site.ts';
import type { Outcome, Task } from './task.ts';

/** The model's address, and the settings for its requests. */
export type ModelAccess = Pick<ChatRunRequest, 'api_url'> &
  Partial<Pick<ChatRunRequest, 'api_key' | 'model_type'>>;

/**
 * The name selects both the task's definition under `everyday` and its working folder, so two runs
 * with the same name must not overlap: the later one would delete the other's files. Close only
 * when no task is running, since this removes all working folders.
 */
export interface Workshop {
  carryOut(name: string, task: Task, model: ModelAccess): Promise<Outcome>;
  close(): Promise<void>;
}

/**
 * Used unless a task has its own reply, which replaces only the answer to questions: permissions
 * are granted in both cases.
 */
const ALLOWING: User = { reply: () => 'I leave that to you.', allows: () => true };

/** An agent backend with a browser that can carry out many tasks at once. */
export async function openWorkshop(): Promise<Workshop> {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-tasks-'));
  const program = await bundleBackend();
  const backend = await program.start(join(folder, 'backend'));
  const browser = await createAutomationBrowser({
    browser: findBrowser(),
    openProfile: async () => ({
      folder: join(folder, 'browser'),
      savedCookies: join(folder, 'cookies.json'),
      readCookies: async () => [],
    }),
    firstPort: await freePort(),
    window: () => null,
    openViews: async () => {},
  });
  return {
    carryOut: (name, task, model) =>
      carryOut(task, {
        backend,
        browser,
        model,
        // Spaces and apostrophes, as in the names of real folders.
        folder: join(folder, `Ann’s ${name}`),
        material: fileURLToPath(new URL(`everyday/${name}/`, import.meta.url)),
      }),
    async close() {
      // The browser and the backend keep their data in the folder, so they have to end before it
      // is removed.
      await browser.close();
      await backend.kill();
      await program.remove();
      await rm(folder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}

interface Place {
  backend: BackendProcess;
  browser: AutomationBrowser;
  model: ModelAccess;
  folder: string;
  /** The folder that defines the task. */
  material: string;
}

async function carryOut(
  { messages, prepare, stopsAt, reply, request }: Task,
  { backend, browser, model, folder, material }: Place,
): Promise<Outcome> {
  // There is one if the task is tried again.
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder);
  // Files are copied before `prepare` runs, so it can build on them.
  await copyWhenThere(join(material, 'files'), folder);
  await prepare?.(folder);
  // A missing folder just means that nothing is attached.
  const attached = await readdir(join(material, 'attached')).catch(() => []);
  const attaches = attached.map((file) => join(material, 'attached', file));
  // Taken after `prepare`, so the files that it creates don't count as the agents' work.
  const before = await readFiles(folder);

  const hasSite = existsSync(join(material, 'site'));
  const site = hasSite ? await openSite(join(material, 'site')) : null;
  // The fragment differs for each folder, so views of tasks that run at once can be told apart by
  // their address.
  const start = `about:blank#${encodeURIComponent(folder)}`;
  const view = site && (await browser.openView(start, { onNavigated() {}, onGone() {} }));
  const views = {
    id: 'view',
    port: browser.port,
    isExternal: false,
    managedBy: 'desktop',
    targetUrl: start,
  };
  // The task's request settings override those of the model, but not the folder or the browsers,
  // which come last.
  const chat = new Chat(
    backend.address,
    { ...model, ...request, space_root_path: folder, cdp_browsers: view ? [views] : [] },
    reply ? { ...ALLOWING, reply: () => reply } : ALLOWING,
  );
  try {
    const endings: Outcome['endings'] = [];
    for (const message of messages) {
      // Replaces only the first "{site}" in a message.
      const question = message.replace('{site}', site?.address ?? '');
      const isFirst = endings.length === 0;
      // Starts watching before the message is sent, because `ask` returns only when the answer has
      // ended.
      const stopping = isFirst && stopsAt ? stopWhenThere(chat, join(folder, stopsAt)) : null;
      endings.push(await chat.ask(question, isFirst ? attaches : []));
      // Lets the request to stop finish before the next message goes out.
      await stopping;
    }
    const answer = endings.at(-1)?.text ?? '';
    const files = await readFiles(folder);
    const submitted = site?.submitted ?? [];
    return { endings, answer, before, files, submitted, tokens: tokensOf(chat.steps) };
  } finally {
    // Also reached when a message fails, so that nothing stays open in the shared browser.
    chat.close();
    site?.close();
    await view?.close();
  }
}

/** Never fails: the task may end first. */
async function stopWhenThere(chat: Chat, file: string): Promise<void> {
  while (!existsSync(file)) {
    // Without this, the loop would never end if the agent doesn't create the file. As only the
    // first message is watched, no earlier ending can be mistaken for this one.
    if (chat.steps.some(({ step }) => step === 'end' || step === 'error')) return;
    await sleep(20);
  }
  await chat.post(`/chat/${chat.projectId}/skip-task`, {});
}

function tokensOf(steps: ChatStep[]): number {
  return steps.reduce(
    (sum, { step, data }) => sum + (step === 'request_usage' ? data.tokens : 0),
    0,
  );
}

async function copyWhenThere(from: string, to: string): Promise<void> {
  if (existsSync(from)) await cp(from, to, { recursive: true });
}

/**
 * Paths are relative to the folder and use "/" on every platform, so `notes\\a.md` on Windows
 * becomes `notes/a.md` and checks can use one spelling. Contents are decoded as UTF-8, so binary
 * files don't keep their exact bytes.
 */
async function readFiles(folder: string): Promise<Record<string, string>> {
  const entries = await listTree(folder);
  const paths = entries
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .sort();
  const files: Record<string, string> = {};
  for (const path of paths) {
    files[relative(folder, path).replaceAll(sep, '/')] = await readFile(path, 'utf8');
  }
  return files;
}
