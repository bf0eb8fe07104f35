import { expect, test } from 'vitest';
import { filesNamedIn, secretsIn } from './server-definitions.ts';

const write = (definition: unknown) => Buffer.from(JSON.stringify(definition));
const RANDOM = 'q7Xw2Zt9Lm4Kp8Rv6Bn3Yc5H';

test.each<[string, string[], string]>([
  ['{"env": {"OVEN_KEY": "open sesame"}}', ['env.OVEN_KEY'], 'OVEN_KEY'],
  ['{"env": {"PASSWORD": 12345678}}', ['env.PASSWORD'], 'PASSWORD'],
  ['{"env": {"SSH_KEY": "-----BEGIN PRIVATE KEY-----"}}', ['env.SSH_KEY'], 'SSH_KEY'],
  ['{"env": {"SMTP_PASS": "bread"}}', ['env.SMTP_PASS'], 'SMTP_PASS'],
  ['{"env": {"PGPASSWORD": "bread"}}', ['env.PGPASSWORD'], 'PGPASSWORD'],
  ['{"env": {"DB_PWD": "bread", "MYSQL_PWD": "tea"}}', ['env.DB_PWD', 'env.MYSQL_PWD'], 'DB_PWD'],
  ['{"env": {"SSH": "-----BEGIN OPENSSH PRIVATE KEY-----\\nb3Bl"}}', ['env.SSH'], 'SSH'],
  ['{"env": {"DBPASS": "bread", "DB_PW": "tea"}}', ['env.DBPASS', 'env.DB_PW'], 'DBPASS'],
  ['{"env": {"SECRETKEY": "bread"}}', ['env.SECRETKEY'], 'SECRETKEY'],
  ['{"args": ["--pass", "bread"]}', ['args[1]'], 'PASS'],
  ['{"env": {"DB": "postgres://ann:bread@shop.test/db"}}', ['env.DB'], 'DB'],
  ['{"headers": {"Authorization": "Bearer abc"}}', ['headers.Authorization'], 'AUTHORIZATION'],
  ['{"headers": {"X-Api-Key": "abc"}}', ['headers.X-Api-Key'], 'X_API_KEY'],
  ['{"args": ["--apiKey", "abc", "--token=abc"]}', ['args[1]', 'args[2]'], 'API_KEY'],
  ['{"args": ["--header", "Authorization: Bearer abc"]}', ['args[1]'], 'AUTHORIZATION'],
  [`{"args": ["run", "sk-${RANDOM}"]}`, ['args[1]'], 'API_KEY'],
  ['{"url": "https://shop.test/mcp?token=abc"}', ['url'], 'TOKEN'],
  // As some editors save it.
  ['\uFEFF{"env": {"OVEN_KEY": "open sesame"}}', ['env.OVEN_KEY'], 'OVEN_KEY'],
  // The whole file is published, though only the first server is used.
  [
    '{"mcpServers": {"a": {"command": "a"}, "b": {"env": {"B_TOKEN": "abc"}}}}',
    ['mcpServers.b.env.B_TOKEN'],
    'B_TOKEN',
  ],
])('%s contains a secret', (definition, places, slot) => {
  const found = secretsIn(Buffer.from(definition));
  expect(found?.map(({ place }) => place)).toEqual(places);
  expect(found?.[0]?.slot).toBe(slot);
});

test('ordinary values are no secrets', () => {
  const definition = {
    command: 'npx',
    args: ['-y', `tools@1.0.0`, `github:ann/oven#${'0a1b'.repeat(10)}`, '--token', '--verbose'],
    env: {
      OVEN_KEY: `\${OVEN_KEY}`,
      DB: `postgres://ann:\${PASSWORD}@shop.test/db`,
      MAX_TOKENS: '4096',
      PUBLIC_KEY: 'bread',
      MONKEY: 'George',
      COMPASS: 'North',
      PWD: '/home/ann',
      EMPTY_TOKEN: '',
      USE_API_KEY: 'true',
      KITCHEN: '123e4567-e89b-12d3-a456-426614174000',
    },
    headers: { Authorization: `Bearer \${OVEN_KEY}`, Language: 'en' },
    url: 'https://shop.test/mcp?shop=7',
  };
  expect(secretsIn(write(definition))).toEqual([]);
  expect(secretsIn(Buffer.from('{"env": // none'))).toBeNull();
});

test('a definition names files of its bundle', () => {
  const definition = { oven: { command: 'node', args: ['bundle://mcp/oven.mjs', 'other'] } };
  expect(filesNamedIn(write({ mcpServers: definition }))).toEqual(['bundle://mcp/oven.mjs']);
});
