/*
 * Runs the link store against simulated services, from a link's creation through its checks to its
 * revocation. The table covers what checkLink makes of the cloud's answers, and the later tests
 * cover an unreachable cloud and signing out. All tests share one instance of the module, so its
 * lists are emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { refusal, type Services, startServices } from '#page/testing/services.ts';

const SESSION = 'GET /api/v1/remote-control/sessions/{sessionId}';
const REVOCATION = 'DELETE /api/v1/remote-control/sessions/{sessionId}';
const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();

let services: Services;
let links: typeof import('./active-links.ts');

beforeEach(async () => {
  vi.stubGlobal('localStorage', memoryStorage());
  vi.spyOn(console, 'error').mockImplementation(() => {});
  services = startServices();
  // The import waits until localStorage has been replaced, because the persisted store is created
  // as the module loads. Later tests reuse the same module.
  links ??= await import('./active-links.ts');
  links.linkStore.setState({ activeRemoteControlSessions: [], remoteControlLogs: [] });
});

function add(hoursLeft: number) {
  const link = { sessionId: 's', url: 'u', title: 'Alpha', linkToken: 't' };
  links.addLink({ ...link, expiresAt: inHours(hoursLeft) });
  return links.linkStore.getState().activeRemoteControlSessions[0] as never;
}

/**
 * Computed once, so that the answer and the expected expiry are the same string.
 */
const LATER = inHours(24);
// Each row gives the hours left, the cloud's answer, the expiry expected afterwards, and the
// logged statuses. An undefined expiry means that the link has left the list. With the hour
// already past, a refusal is logged as expired; with an hour to go, as stopped.
test.each<[string, number, unknown, string | undefined, string[]]>([
  ['was extended elsewhere', -1, { status: 'active', expires_at: LATER }, LATER, ['created']],
  ['has expired', -1, () => refusal('Gone', 404), undefined, ['created', 'expired']],
  ['was revoked elsewhere', 1, () => refusal('Gone', 410), undefined, ['created', 'stopped']],
  ['has a record as revoked', 1, { status: 'revoked' }, undefined, ['created', 'stopped']],
])('a link that %s is shown as it is', async (_, hoursLeft, answer, expiresAt, log) => {
  const link = add(hoursLeft);
  services.answer(SESSION, answer as never);
  await links.checkLink(link);
  const { activeRemoteControlSessions: left, remoteControlLogs: logs } = links.linkStore.getState();
  expect(left[0]?.expiresAt).toBe(expiresAt);
  expect(logs.map(({ status }) => status)).toEqual(log);
});

test('a link stays listed while the cloud is away, and is revoked when its user signs out', async () => {
  // The link's time is already over, which shows that expiry alone doesn't remove it: checkLink
  // needs the cloud's word.
  const link = add(-1);
  services.answer(SESSION, () => refusal('Busy', 503));
  await links.checkLink(link);
  expect(links.linkStore.getState().activeRemoteControlSessions).toHaveLength(1);

  await links.revokeAllLinks();
  expect(services.requestsTo(REVOCATION)).toHaveLength(1);
  expect(links.linkStore.getState().activeRemoteControlSessions).toEqual([]);
});

test('a link that could not be revoked at sign-out is revoked later', async () => {
  // The hour left matters: an expired link would be dropped from the queue even though its
  // revocation failed.
  add(1);
  services.answer(REVOCATION, () => refusal('Busy', 503));
  await links.revokeAllLinks();
  expect(links.linkStore.getState().activeRemoteControlSessions).toEqual([]);

  services.answer(REVOCATION, {});
  await links.retryRevocations();
  // The second retry finds nothing to do, so the count stays at two: the failed request at
  // sign-out and the one that succeeded.
  await links.retryRevocations();
  expect(services.requestsTo(REVOCATION)).toHaveLength(2);
});
