import { expect, test } from 'vitest';
import { maskSecrets } from './mask-secrets.ts';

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
])('%s', (line) => {
  const masked = maskSecrets(line);
  expect(masked).toContain('***');
  expect(masked).not.toContain('hunter2');
});

test('everything else stays readable', () => {
  for (const line of [
    '[info][WINDOW] Page painted',
    '[error]BACKEND: exit code=1, max_tokens=4096, used 12 tokens',
    'GET https://example.com/a@b/c?page=2',
  ]) {
    expect(maskSecrets(line)).toBe(line);
  }
});

test('a very long line is masked quickly', () => {
  for (const part of ['a', 'sk-', 'token ', 'eyJ-', '://', 'bearer ']) {
    // Unlike the clock, it doesn't run faster on a busy machine.
    const start = process.cpuUsage();
    maskSecrets(part.repeat(300_000));
    expect(process.cpuUsage(start).user).toBeLessThan(2_000_000);
  }
});
