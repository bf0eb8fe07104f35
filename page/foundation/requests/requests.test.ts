/*
 * Checks the requests to the cloud and to the local backend against a stubbed `fetch`, which notes
 * each call in `asked` and answers with the next entry of `replies`. Once that queue is empty it
 * answers 200 with `{}`, so a test lists just the replies that matter to it. Both lists, the
 * backend's address and the signed-in user are set again before each test. Other state of the
 * imported modules lives on from test to test, such as the numbers in the host names of streams.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '../account/auth-store.ts';
import { i18n } from '../texts/translation.ts';
import { cloudGet, cloudMultipartPost, cloudPatch, cloudPost } from './cloud.ts';
import { getConnectionConfig, setConnectionConfig } from './connection.ts';
import { localEventStream } from './event-stream.ts';
import { localDelete, localGet, localPost, localPut } from './local-backend.ts';
import { at } from './paths.ts';
import { reasonOf } from './service-response.ts';

/**
 * What is left out takes the stub's defaults, status 200 and body `{}`. A body of null is not left
 * out: it is sent as the JSON text `null`.
 */
interface Reply {
  isLost?: true;
  status?: number;
  headers?: Record<string, string>;
  body?: unknown;
}

let asked: { url: string; headers: Record<string, string> }[] = [];
let replies: Reply[] = [];

beforeEach(() => {
  asked = [];
  replies = [];
  vi.stubGlobal('fetch', async (url: string, { headers = {} }: { headers?: HeadersInit } = {}) => {
    asked.push({ url, headers: headers as Record<string, string> });
    const { status = 200, headers: sent, body = {}, isLost } = replies.shift() ?? {};
    if (isLost) throw new TypeError('Failed to fetch');
    // The code under test decides by this header whether it parses the answer. A reply may
    // override it, as the empty body that claims to be JSON does.
    const type = typeof body === 'string' ? 'text/plain' : 'application/json';
    const text = typeof body === 'string' ? body : JSON.stringify(body);
    // `Response` throws when status 204 comes with a body, even an empty string.
    return new Response(status === 204 ? null : text, {
      status,
      headers: { 'Content-Type': type, ...sent },
    });
  });
  setConnectionConfig({ channel: 'web', backendEndpoint: 'http://localhost:5001/' });
  // The id 0 is falsy but valid. The first test expects it in `X-User-ID`, so a check for truth in
  // place of null would show there.
  authStore.setState({ token: 'token', user_id: 0 });
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
});

test('each request says who asks, and learns the session from the answer', async () => {
  replies = [{ headers: { 'x-session-id': 's1' } }];
  await localGet('/runs', { project_id: 'a&b', status: ['running', 'pending'], limit: undefined });
  expect(asked[0]?.url).toBe(
    'http://localhost:5001/runs?project_id=a%26b&status=running&status=pending',
  );
  expect(getConnectionConfig().sessionId).toBe('s1');

  // The caller's channel replaces the configured `web`, but the session learned from the first
  // answer beats the caller's `mine`.
  await localPost('/task/{projectId}/start', {}, { 'X-Session-ID': 'mine', 'X-Channel': 'other' });
  expect(asked[1]?.headers).toMatchObject({
    Authorization: 'Bearer token',
    'X-User-ID': '0',
    'X-Session-ID': 's1',
    'X-Channel': 'other',
    'Content-Type': 'application/json',
  });
});

test('a request that is broken off as the page is left fails only if the user stays', async () => {
  vi.useFakeTimers();
  const page = new EventTarget();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  // The module is loaded again once the stub is in place, so that a listener it adds while loading
  // lands on `page`.
  vi.resetModules();
  const { parseServiceResponse } = await import('./service-response.ts');
  const failed = vi.fn();
  const breakOff = () =>
    parseServiceResponse(Promise.reject(new TypeError('Failed to fetch'))).catch(failed);

  page.dispatchEvent(new Event('beforeunload'));
  void breakOff();
  await vi.advanceTimersByTimeAsync(1000);
  // The failure is held back for more than a second, in case the page really goes away. When the
  // timers have run out and the page is still there, it is reported.
  expect(failed).not.toHaveBeenCalled();
  await vi.runAllTimersAsync();
  expect(failed).toHaveBeenCalledTimes(1);
  // No timer is advanced here, so this would hang if later failures were held back too.
  await breakOff();
  expect(failed).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

// Only a 401 from the cloud itself takes the token away. The last row gives `cloudGet` a complete
// address, which leads to another service, so its 401 says nothing about the cloud's token. The
// cast is there because the paths are typed.
test.each<[string, status: number, () => Promise<unknown>, isKept: boolean]>([
  ['it refuses the token', 401, () => cloudGet('/api/v1/mcp/users'), false],
  ['it refuses an upload', 401, () => cloudMultipartPost('/api/chat/logs', new FormData()), false],
  ['it refuses only this', 403, () => cloudGet('/api/v1/mcp/users'), true],
  ['the backend refuses', 401, () => localGet('/runs'), true],
  ['another service refuses', 401, () => cloudGet('https://other.test/' as '/api/v1/spaces'), true],
])(
  'the user stays signed in unless the cloud refuses the token: %s',
  async (_, status, ask, isKept) => {
    // Each row asks twice at the same time. With one reply, the second request would get the
    // default 200.
    replies = [{ status }, { status }];
    await expect(Promise.all([ask(), ask()])).rejects.toThrow();
    expect(authStore.getState()).toMatchObject({ token: isKept ? 'token' : null, user_id: 0 });
  },
);

test('a late refusal doesn’t concern the token that the user has by then', async () => {
  replies = [{ status: 401 }];
  // Not awaited yet, so the token changes while the refusal of the old one is still to be handled.
  const late = cloudGet('/api/v1/mcp/users');
  authStore.setState({ token: 'renewed' });
  await expect(late).rejects.toThrow();
  expect(authStore.getState().token).toBe('renewed');
});

test('both services are asked in the language of the page', async () => {
  await i18n.changeLanguage('de');
  await localGet('/runs');
  await cloudGet('/api/v1/mcp/users');
  // This also restores the language for the tests that follow, because `i18n` is shared.
  await i18n.changeLanguage('en-US');
  await cloudGet('/api/v1/mcp/users');
  expect(asked.map(({ headers }) => headers['Accept-Language'])).toEqual(['de', 'de', 'en-US']);
});

const LOST: Reply = { isLost: true };
const place = { spaceId: 's', projectId: 'p' };

// After the listed replies the stub answers 200, so two losses make three requests and end well.
// Nine losses outlast the limit: one attempt and three repetitions are four requests. A 404 for a
// repeated deletion counts as success, because the lost attempt may have done it, while a 404 for
// the first attempt is a failure. Skipping a task isn't repeated, since a second arrival could
// skip the next one as well.
test.each<[string, ask: () => Promise<unknown>, replies: Reply[], requests: number, ends: string]>([
  [
    'a new session',
    () => cloudPost(at('/api/v1/spaces/{spaceId}/projects', place), {} as never),
    [LOST, LOST],
    3,
    'well',
  ],
  [
    'a form',
    () => cloudMultipartPost('/api/v1/chat/files/upload', new FormData()),
    [LOST],
    2,
    'well',
  ],
  [
    'a deletion that had arrived',
    () => localDelete(at('/mcp/{name}', { name: 'm' })),
    [LOST, { status: 404 }],
    2,
    'well',
  ],
  [
    'a deletion that is refused',
    () => localDelete(at('/mcp/{name}', { name: 'm' })),
    [{ status: 404 }],
    1,
    'badly',
  ],
  [
    'a service that stays away',
    () => localPut('/skills/config/{name}', {} as never),
    Array(9).fill(LOST),
    4,
    'badly',
  ],
  [
    'a task that may be the next',
    () => localPost(at('/chat/{projectId}/skip-task', place), {}),
    [LOST],
    1,
    'badly',
  ],
  ['what only reads', () => localGet('/runs'), [LOST], 1, 'badly'],
])(
  'a request whose answer is lost is repeated if that does no harm: %s',
  async (_, ask, given, requests, ends) => {
    vi.useFakeTimers();
    replies = given;
    // Turned into a word right away, so that a rejection while the timers run is already handled.
    const end = ask().then(
      () => 'well',
      () => 'badly',
    );
    // Meanwhile another user signs in, whom the request doesn’t concern.
    await vi.advanceTimersByTimeAsync(100);
    // After 100 ms a request that will be repeated is still in its first pause, which starts from
    // 500 ms. Its repetitions therefore go out after this change and must still carry the first
    // user's token.
    authStore.setState({ token: 'other', user_id: 1 });
    await vi.runAllTimersAsync();
    vi.useRealTimers();
    expect([await end, asked.length]).toEqual([ends, requests]);
    expect(new Set(asked.map(({ headers }) => headers.Authorization))).toEqual(
      new Set(['Bearer token']),
    );
  },
);

test('a lost change doesn’t undo a newer one', async () => {
  vi.useFakeTimers();
  replies = [LOST];
  const path = at('/api/v1/spaces/{spaceId}/projects/{projectId}', place);
  // The expectation is attached before the timers run, or the rejection would go unhandled for a
  // while.
  const first = expect(cloudPatch(path, { name: 'Old' })).rejects.toThrow();
  await vi.advanceTimersByTimeAsync(100);
  await cloudPatch(path, { name: 'New' });
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  await first;
  // Two and not three: after its pause the older change finds that a newer one has gone to the
  // same path, and fails with its own error instead of being repeated.
  expect(asked).toHaveLength(2);
});

test('an id stays one part of the path', async () => {
  await localDelete(at('/chat/{projectId}', { projectId: '../a?b' }));
  expect(asked[0]?.url).toBe('http://localhost:5001/chat/..%2Fa%3Fb');
  // Encoding leaves dots as they are, so `..` alone would still lead to the folder above. In the
  // id before, the encoded slash keeps the dots inside one segment.
  expect(() => at('/skills/{folder}', { folder: '..' })).toThrow();
});

// An `Error` in the second column means that the request fails with this message. The code in the
// body counts before the status: code 1 is returned even with status 400, and code 13 throws even
// with status 200. Otherwise the reason comes from `detail`, then from `message`, then from the
// bare status. A list in `detail` gives its first entry, and plain text is trimmed.
test.each<[Reply, unknown]>([
  [{ status: 204 }, { code: 0, text: '' }],
  [
    { status: 400, body: { code: 1, text: 'no' } },
    { code: 1, text: 'no' },
  ],
  [{ body: null }, null],
  [{ body: '', headers: { 'Content-Type': 'application/json' } }, null],
  [{ body: { code: 13, text: 'broken' } }, new Error('broken')],
  [{ status: 409, body: { detail: ['first', 'second'] } }, new Error('first')],
  [{ status: 409, body: { detail: { code: 'busy' } } }, new Error('busy')],
  [{ status: 500, body: { message: 'away' } }, new Error('away')],
  [{ status: 500, body: {} }, new Error('HTTP 500')],
  [{ status: 502, body: null }, new Error('HTTP 502')],
  [{ status: 502, body: ' Bad gateway ' }, new Error('Bad gateway')],
])('the answer %o is read as %o', async (reply, expected) => {
  replies = [reply];
  const answer = localGet('/health');
  // Given a string, `toThrow` accepts any message that contains it.
  if (expected instanceof Error) await expect(answer).rejects.toThrow(expected.message);
  else expect(await answer).toEqual(expected);
});

test('users are told reasons, never a bare status', async () => {
  const tell = async (reply: Reply) => {
    replies = [reply];
    return localGet('/health').catch((error) => reasonOf(error, 'It is away'));
  };
  // Without a reason the message is `HTTP 503`, which `reasonOf` recognises and replaces with the
  // caller's words.
  expect(await tell({ status: 503, body: {} })).toBe('It is away');
  expect(await tell({ status: 503, body: { detail: 'Busy' } })).toBe('Busy');
});

test('a stream is opened again after a failure, and not after its end', async () => {
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('document', { addEventListener() {}, removeEventListener() {} });
  // Each repetition gives one message, since the line that starts with a colon is a comment. That
  // makes 3000 messages in 123,000 characters.
  const events = ': ping\n\nid: 7\nevent: step\ndata: {"a":1}\n\n'.repeat(3000);
  // The first reply goes to the check whether the backend accepts a host name of its own for the
  // stream. The second is the failed attempt, the third the stream itself.
  replies = [
    {},
    { status: 503 },
    { headers: { 'Content-Type': 'text/event-stream' }, body: events },
  ];
  const messages: unknown[] = [];
  const closed = vi.fn();
  await localEventStream({
    url: '/chat',
    body: { question: 'q' },
    onopen(response) {
      // Makes a failure of the 503, which would otherwise count as an opened stream. `onerror`
      // then returns instead of throwing, and the stream is asked for again.
      if (!response.ok) throw new Error('refused');
    },
    onmessage: (message) => messages.push(message),
    onerror: () => 1,
    onclose: closed,
  });
  expect(messages).toHaveLength(3000);
  expect(messages[0]).toEqual({ event: 'step', data: '{"a":1}', id: '7' });
  // Without the check that came first, two requests remain, and both attempts use the same name.
  expect(asked.slice(1).map(({ url }) => url)).toEqual(
    Array(2).fill('http://s1.localhost:5001/chat'),
  );
  expect(closed).toHaveBeenCalledOnce();
});

// The middle column answers the check that precedes the stream; a host that isn't local gets none.
// The 2 in `s2` goes on from the `s1` of the test before, so the first row relies on that test
// having run.
test.each([
  ['http://127.0.0.1:5002', [{}], 'http://s2.localhost:5002'],
  ['http://localhost:5003', [{ status: 400 }, {}], 'http://localhost:5003'],
  ['http://backend.test:5004', [], 'http://backend.test:5004'],
])('a stream of %s has a name of its own where that is accepted', async (base, health, address) => {
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('document', { addEventListener() {}, removeEventListener() {} });
  setConnectionConfig({ backendEndpoint: base });
  replies = [...health, { body: 'data: 1\n\n' }];
  await localEventStream({ url: '/runs', onmessage() {}, onerror: () => 1 });
  expect(asked.at(-1)?.url).toBe(`${address}/runs`);
});

test('a backend that seemed to refuse such a name is asked again', async () => {
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('document', { addEventListener() {}, removeEventListener() {} });
  setConnectionConfig({ backendEndpoint: 'http://localhost:5006' });
  const open = () => localEventStream({ url: '/runs', onmessage() {}, onerror: () => 1 });
  // This refuses the first check, so the first stream uses the plain address. The second `open`
  // checks again, gets the default 200 and uses a name.
  replies = [{ status: 400 }];
  await open();
  await open();
  const streams = asked.map(({ url }) => url).filter((url) => url.endsWith('/runs'));
  expect(streams).toEqual([
    'http://localhost:5006/runs',
    expect.stringMatching(/^http:\/\/s\d+\.localhost:5006\/runs$/),
  ]);
});

test('what the page sends back keeps its null values', async () => {
  const document = { spec: { context: [{ query: { parent: null, labels: ['open', null, 3] } }] } };
  replies = [{ body: { version: 1, base_revision_id: null, document } }];
  // `document` is handed on whole, including the null within its list, while `base_revision_id`
  // beside it is dropped.
  expect(await localGet('/spaces/s1/workspace-configuration' as never)).toEqual({
    version: 1,
    document,
  });
});

test('a field that is null counts as absent', async () => {
  replies = [{ body: { runs: [{ run_id: 'r1', status: null }, null], text: null } }];
  // Null entries of a list go too, so the list gets shorter and later items would move up.
  expect(await localGet('/runs')).toEqual({ runs: [{ run_id: 'r1' }] });
});

test('a stream that is closed while it is being prepared is never opened', async () => {
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('document', { addEventListener() {}, removeEventListener() {} });
  const closing = new AbortController();
  const ended = localEventStream({
    url: '/chat',
    signal: closing.signal,
    onmessage() {},
    onerror: () => 1,
  });
  // `localEventStream` has returned but is still busy with its check, so the signal must be looked
  // at again before the stream is requested. The promise then resolves rather than rejects.
  closing.abort();
  await ended;
  expect(asked.filter(({ url }) => url.endsWith('/chat'))).toEqual([]);
});
