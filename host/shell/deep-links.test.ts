/*
 * Feeds links to a fresh handler and checks which notices come out. Sign-in links need an address
 * opened beforehand, so most tests call `outsideAddressOpened` first and then `open`. Fake time
 * drives the ten-minute limit, and `pageReady` decides whether an accepted link is delivered at
 * once or kept.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDeepLinks } from './deep-links.ts';

const notify = vi.fn();
const log = vi.fn();
const bringForward = vi.fn();
let pageReady: boolean;
let links: ReturnType<typeof createDeepLinks>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  pageReady = true;
  links = createDeepLinks({
    notify,
    log,
    bringForward,
    isPageReady: () => pageReady,
    // Claims just the callbacks with this one state; others fall through to the ordinary handling.
    takeSubscriptionCallback: (parameters) => parameters.get('state') === 'subscription',
  });
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ['quelix://oauth?state=subscription&code=c&provider=slack', []],
  ['quelix://oauth?provider=Slack&code=c', ['oauth-authorized', { provider: 'Slack', code: 'c' }]],
  ['quelix:///oauth?provider=slack&code=c', ['oauth-authorized', { provider: 'slack', code: 'c' }]],
  ['quelix://oauth/?provider=slack&code=c', ['oauth-authorized', { provider: 'slack', code: 'c' }]],
  ['quelix://oauth?provider=slack&error=access_denied', []],
  ['quelix://open?share_token=abc__42&code=c', ['share-token', 'abc__42']],
  ['quelix://callback?code=c&state=s&token=t', ['auth-code', { code: 'c', state: 's' }]],
  ['quelix://callback?code=c', ['auth-code', { code: 'c', state: null }]],
  ['quelix://callback?token=t', ['auth-token', { token: 't' }]],
  ['quelix://', []],
])('%s', (address, notice) => {
  // Has no `state`, so it can await links with any state or none. The Slack path matters for the
  // `oauth` links alone, since the other kinds name no provider.
  links.outsideAddressOpened('https://cloud.example/api/v1/oauth/slack/login');
  links.open(address);
  expect(notify.mock.calls).toEqual(notice.length > 0 ? [notice] : []);
  // The window comes forward even for links that lead to no notice.
  expect(bringForward).toHaveBeenCalledTimes(1);
});

test('the newest link of each kind waits for the page, and is delivered once', () => {
  pageReady = false;
  links.outsideAddressOpened('https://quelix.example/signin');
  links.open('quelix://open?share_token=old__1');
  links.open('quelix://callback?token=t');
  // Replaces the older share link but keeps its place in the map, so it is still delivered before
  // the token.
  links.open('quelix://open?share_token=new__2');
  expect(notify).not.toHaveBeenCalled();

  links.pageReady();
  links.pageReady();
  expect(notify.mock.calls).toEqual([
    ['share-token', 'new__2'],
    ['auth-token', { token: 't' }],
  ]);
});

test('a sign-in link counts once, and only soon after the page opened an address', () => {
  const link = 'quelix://callback?code=secret';
  links.open(link);
  expect(notify).not.toHaveBeenCalled();

  links.outsideAddressOpened('https://quelix.example/signin');
  // Exactly ten minutes is still in time; one millisecond more, as below, is too late.
  vi.advanceTimersByTime(10 * 60_000);
  links.open(link);
  links.open(link);
  expect(notify).toHaveBeenCalledTimes(1);

  links.outsideAddressOpened('https://quelix.example/signin');
  vi.advanceTimersByTime(10 * 60_000 + 1);
  links.open(link);
  expect(notify).toHaveBeenCalledTimes(1);
  // One entry each for the link before any address was opened, the repeated link and the late one.
  // Entries name the kind of link, never its parameters.
  expect(log).toHaveBeenCalledTimes(3);
  expect(log.mock.calls.join()).not.toContain('secret');
});

test('an authorisation counts only after the same provider’s sign-in page', () => {
  links.outsideAddressOpened('https://cloud.example/api/v1/oauth/google%20drive/login');
  links.outsideAddressOpened('https://cloud.example/api/v1/oauth/slack/login?next=notion');
  // The sign-in path sits in the query here and the real path is "/", so this doesn't vouch for
  // Notion. Nor does `next=notion` above.
  links.outsideAddressOpened('https://evil.example/?/api/v1/oauth/notion/login');

  links.open('quelix://oauth?provider=notion&code=1');
  links.open('quelix://oauth?provider=SLACK&code=2');
  links.open('quelix://oauth?provider=slack&code=3');
  // The plus is decoded to a space and encoded again as `%20`, then lower-cased, which matches the
  // first address.
  links.open('quelix://oauth?provider=Google+Drive&code=4');
  expect(notify.mock.calls.map(([, { code }]) => code)).toEqual(['2', '4']);
});

// The second column is a link that arrives before the real answer, the third whether it is
// delivered itself. A link without a state may pass, but doesn't use up an address that has one.
test.each([
  ['with another state', 'quelix://callback?code=stray&state=other', false],
  ['without a state', 'quelix://callback?code=stray', true],
  ['of another kind', 'quelix://callback?token=stray&state=mine', true],
])('a stray link %s does not keep out the awaited one', (_, stray, isDelivered) => {
  const awaited = 'quelix://callback?code=c&state=mine';
  links.outsideAddressOpened('https://accounts.example/authorize?state=mine');
  links.open(stray);
  expect(notify).toHaveBeenCalledTimes(isDelivered ? 1 : 0);
  notify.mockClear();
  links.open(awaited);
  // The repeat shows that the matching link does use up the address.
  links.open(awaited);
  expect(notify.mock.calls).toEqual([['auth-code', { code: 'c', state: 'mine' }]]);
});

test('signing in to the application leaves the sign-in to a connector open', () => {
  links.outsideAddressOpened('https://cloud.example/api/v1/oauth/slack/login');
  // Delivered, as the address has no state to contradict it, but recorded as an answer of kind
  // `auth-code`. The address still awaits its `oauth-authorized` link.
  links.open('quelix://callback?code=stray');
  links.open('quelix://oauth?provider=slack&code=c');
  expect(notify).toHaveBeenLastCalledWith('oauth-authorized', { provider: 'slack', code: 'c' });
});
