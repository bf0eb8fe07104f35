import { defineConfig } from '@playwright/test';

export default defineConfig({
  testDir: 'e2e',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  // Generous: a machine that is busy with something else is slow, not broken.
  timeout: 180_000,
  expect: { timeout: 30_000 },
  retries: process.env.CI ? 1 : 0,
  reporter: 'list',
  projects: [
    // Takes longest, so it begins first.
    { name: 'mirror', testMatch: 'mirror.test.ts' },
    { name: 'journeys', testIgnore: 'mirror.test.ts' },
  ],
});
