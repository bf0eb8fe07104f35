import { defineConfig } from '@playwright/test';

export default defineConfig({
  testDir: 'e2e',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  timeout: 60_000,
  retries: process.env.CI ? 1 : 0,
  reporter: 'list',
  projects: [
    { name: 'window', use: { headless: false } },
    { name: 'headless', use: { headless: true } },
  ],
});
