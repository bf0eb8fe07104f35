/*
 * Checks that `takeEnvironment` returns both capabilities and also removes them from the very
 * object it was given, while `PATH` stays for the programs started later.
 */
import { expect, test } from 'vitest';
import { takeEnvironment } from './environment.ts';

test('leaves no secret to what the agents start', () => {
  const env = {
    PATH: '/bin',
    QUELIX_BACKEND_PORT: '5001',
    QUELIX_PAGE_ORIGINS: 'https://page.test',
    QUELIX_HOME: '/home/ann/.quelix',
    QUELIX_DATA: '/home/ann/quelix',
    QUELIX_LOCAL_CAPABILITY: 'secret-1',
    QUELIX_BROKER_URL: 'http://127.0.0.1:5000',
    QUELIX_BROKER_CAPABILITY: 'secret-2',
  };
  expect(takeEnvironment(env)).toMatchObject({
    capability: 'secret-1',
    broker: { capability: 'secret-2' },
  });
  expect(env.PATH).toBe('/bin');
  expect(JSON.stringify(env)).not.toContain('secret');
});
