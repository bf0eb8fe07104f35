import { randomUUID } from 'node:crypto';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect } from 'vitest';
import type { ChatRunRequest, PermissionProfile } from '#api/backend.ts';
import { type BackendProcess, bundleBackend, PAGE_HEADERS } from '../backend-process.ts';
import { Chat, type User } from '../chat.ts';
import { type ModelServer, startModelServer } from '../model/model-server.ts';
import type { Recording } from '../model/recording.ts';

/** The Space's. */
export let folder: string;
export let models: ModelServer;
/** The backend's. */
export let address: string;
let program: Awaited<ReturnType<typeof bundleBackend>>;
let backend: BackendProcess;
let stored: string;
let space: string;
let chats: Chat[];

/**
 * Gives each test a Space and a model that the backend has never met. The backend itself, which takes longest to
 * start, serves all tests of a file.
 */
export function prepareTrialBackend(): void {
  beforeAll(async () => {
    stored = await mkdtemp(join(tmpdir(), 'quelix-fears-backend-'));
    program = await bundleBackend();
    await start();
  });
  afterAll(async () => {
    await backend?.kill();
    await program?.remove();
    await rm(stored, { recursive: true, maxRetries: 10 });
  });

  beforeEach(async () => {
    folder = await mkdtemp(join(tmpdir(), 'quelix-fears-'));
    models = await startModelServer();
    space = randomUUID();
    chats = [];
  });
  afterEach(async () => {
    // Nothing is left at work beside the next test.
    await Promise.all(chats.map((chat) => chat.leave()));
    for (const chat of chats) chat.close();
    models.close();
    await rm(folder, { recursive: true, maxRetries: 10 });
  });
}

async function start(): Promise<void> {
  backend = await program.start(stored);
  address = backend.address;
}

/** Ends the backend as if the computer lost power, and starts it again. */
export async function restart(): Promise<void> {
  await backend.kill();
  await start();
}

export function openChat(
  recording: Recording,
  user: Partial<User> = {},
  request: Partial<ChatRunRequest> = {},
): Chat {
  const chat = new Chat(
    address,
    {
      api_url: models.play('model', recording),
      space_id: space,
      space_root_path: folder,
      ...request,
    },
    { reply: () => '', allows: () => true, ...user },
  );
  chats.push(chat);
  return chat;
}

export async function setPermissions(
  profile_name: PermissionProfile['profile_name'],
): Promise<void> {
  const change = { profile_name, request_id: '1', updated_by: '1', expected_revision: 0 };
  const response = await fetch(`${address}/spaces/${space}/permission-profile`, {
    method: 'PUT',
    headers: PAGE_HEADERS,
    body: JSON.stringify(change),
  });
  expect(response.status).toBe(200);
}

export const read = (file: string) => readFile(join(folder, file), 'utf8');

/** The results of all tools, in order. */
export const results = () =>
  models
    .requestsTo('model')
    .at(-1)
    ?.messages.filter(({ role }) => role === 'tool')
    .map(({ content }) => String(content)) ?? [];
