/*
 * Checks how refusals of many shapes become a ModelFailed with a reason for the user and hints on
 * whether to ask again. Every case goes through explain, which wraps a status and a body in the
 * library's own error. The tables differ in what they look at: unpaid accounts, passing limits,
 * where the reason stands, and statuses that the words overrule.
 */
import { APICallError } from 'ai';
import { expect, test } from 'vitest';
import { explainFailure } from './model-failed.ts';

function explain(statusCode: number, body: unknown) {
  const responseBody = JSON.stringify(body);
  const url = 'https://tea.example/v1';
  // This appears as the reason only if the body yields none, as with the bare HTML page below.
  const message = 'Bad Request';
  const error = new APICallError({ message, url, requestBodyValues: {}, statusCode, responseBody });
  return explainFailure(error, { model: 'tea' });
}

const quota = 'You exceeded your current quota, please check your plan and billing details.';
const gemini = (message: string) => [{ error: { code: 429, message, status: 'EXHAUSTED' } }];

test.each<[number, string, unknown]>([
  [429, quota, { error: { message: quota, code: 'insufficient_quota' } }],
  [429, `${quota} free_tier, limit: 0`, gemini(`${quota} free_tier, limit: 0`)],
  [429, '余额不足', { error: { code: '1113', message: '余额不足' } }],
  [402, 'More credits!', { error: { message: 'More credits!', code: 402 } }],
  [400, 'Your credit balance is too low', { error: { message: 'Your credit balance is too low' } }],
  [403, 'Forbidden', { error: { code: 'AccountOverdueError', message: 'Forbidden' } }],
  [400, 'Access denied', { error: { code: 'Arrearage', message: 'Access denied' } }],
])(
  "an unpaid account (%i: %s) ends the task in the service's words",
  async (status, words, body) => {
    const failure = await explain(status, body);
    // Only the branch for 402 gives this message with both fields null, so the other statuses must
    // have been reinterpreted from the body.
    expect(failure).toMatchObject({ repeat: null, refused: null, message: `tea failed: ${words}` });
  },
);

// The quota text is the same as for unpaid accounts, but a limit of 20 instead of 0 makes it worth
// waiting. Without a stated delay the repeat stays and waitMs is undefined.
test.each([
  [gemini(`${quota} free_tier, limit: 20. Please retry in 32.5s.`), 32_500],
  [[{ error: { message: quota, details: [{ retryDelay: '7s' }] } }], 7000],
  [{ error: { message: 'Slow down' } }, undefined],
])('a limit that passes is waited for: %j', async (body, waitMs) => {
  expect(await explain(429, body)).toMatchObject({ repeat: 'until answered', waitMs });
});

/**
 * This is JSON inside a JSON string, so the reason appears only after a second parse. The case
 * with a plain "No" shows that raw text is taken as it is.
 */
const raw = '{"error":{"message":"A thought_signature is missing"}}';

test.each<[unknown, string]>([
  [{ detail: [{ loc: ['body', 'seed'], msg: 'Not permitted' }] }, 'body.seed: Not permitted'],
  [
    { error: { message: 'Provider returned error', metadata: { raw } } },
    'A thought_signature is missing',
  ],
  [{ error: { message: 'Provider returned error', metadata: { raw: 'No' } } }, 'No'],
  [{ code: 'Invalid argument', error: 'No such effort' }, 'No such effort'],
  [[{ error: { message: 'No such model' } }], 'No such model'],
  ['Busy', 'Busy'],
  ['<html>Oops</html>', 'Bad Request'],
])('the reason in %j is found', async (body, reason) => {
  expect(await explain(400, body)).toMatchObject({ message: `tea failed: ${reason}` });
});

// The status alone would mislead: the 400 about a key is treated as 401, and the 404 about images
// refuses the question instead of the model's name.
test.each([
  [400, 'API key not valid', { refusedKey: { status: 401 } }],
  [404, 'No endpoints found that support image input', { refused: 'question' }],
  [400, 'Range of input length should be [1, 9]', { refused: 'length' }],
  [529, 'Overloaded', { isOverloaded: true, refused: null, repeat: 'a few times' }],
])('%i is understood by what the service says: %s', async (status, message, expected) => {
  expect(await explain(status, { error: { message } })).toMatchObject(expected);
});

test("a company's proxy that answers with a page of its own isn't taken for a refused key", async () => {
  const page =
    '<!doctype html><html><head><title>Web filter\n of Tea &amp; Co</title></head></html>';
  for (const status of [401, 403]) {
    // The title is put on one line and its entity decoded. With refusedKey undefined, the key
    // doesn't count as refused, although the status is 401 or 403.
    expect(await explain(status, page)).toMatchObject({
      message: expect.stringMatching(
        /^"Web filter of Tea & Co" answered in place of tea\.example\./,
      ),
      refusedKey: undefined,
    });
  }
});
