import { expect, test } from 'vitest';
import { maskJson, maskSecrets } from './secrets-in-logs.ts';

test.each([
  'Authorization: Bearer hunter2',
  'authorization: Basic hunter2',
  "{'api_key': 'hunter2', 'model': 'x'}",
  '{\\"access_token\\":\\"hunter2\\",\\"expires\\":1}',
  'OPENAI_API_KEY=hunter2 python',
  'password: "two words hunter2"',
  'proxy http://ada:hunter2@proxy.example:8080',
  'GET /callback?code=hunter2&state=hunter2 200',
  'Cookie: a=1; session=hunter2',
  'used sk-hunter2hunter2hunter2',
  'got eyJhunter2hunter2.hunter2.hunter2',
  'login --password hunter2 --keep',
  "curl -u 'ada:hunter2' https://example.com",
  'pushed with ghp_hunter2hunter2hunter2',
])('%s', (line) => {
  const masked = maskSecrets(line);
  expect(masked).toContain('***');
  expect(masked).not.toContain('hunter2');
});

test.each([
  '{"token":"hunter2"}',
  'password:\n  hunter2',
  JSON.stringify('{"token":"hunter2"}'),
  '-----BEGIN PRIVATE KEY-----\nhunter2\n-----END PRIVATE KEY-----',
  'Cookie: session=hunter2',
])('in a line of JSON: %j', (output) => {
  const event = { sequence: 1, output, payload: { api_key: 'hunter2' }, end: 'All is well' };
  const masked = maskJson(JSON.stringify(event));
  expect(masked).not.toContain('hunter2');
  expect(JSON.parse(masked)).toMatchObject({ sequence: 1, end: 'All is well' });
});

test('everything else stays readable', () => {
  for (const line of [
    'git push -u https://example.com/tea.git main --max-tokens 12',
    '[info][WINDOW] Page painted',
    '[error]BACKEND: exit code=1, max_tokens=4096, used 12 tokens',
    'GET https://example.com/a@b/c?page=2',
  ]) {
    expect(maskSecrets(line)).toBe(line);
  }
});

test('a very long line is masked quickly', () => {
  for (const part of [
    'a',
    'sk-',
    'token ',
    'eyJ-',
    '://',
    'bearer ',
    '--',
    ' -u a:',
    '-----BEGIN ',
  ]) {
    // Unlike the clock, it doesn't run faster on a busy machine.
    const start = process.cpuUsage();
    maskSecrets(part.repeat(300_000));
    expect(process.cpuUsage(start).user).toBeLessThan(2_000_000);
  }
});
