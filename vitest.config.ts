import { configDefaults, defineConfig } from 'vitest/config';

const browserTests = '**/*.browser.test.ts';

export default defineConfig({
  test: {
    exclude: [...configDefaults.exclude, 'e2e/**', 'dist/**'],
    // Generous, because processes and disks are slow on a busy machine.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    expect: { poll: { timeout: 10_000 } },
    projects: [
      {
        extends: true,
        test: { name: 'unit', exclude: [browserTests] },
      },
      {
        extends: true,
        // Each of them starts a browser.
        test: {
          name: 'browser',
          include: [browserTests],
          // On a busy machine a browser can take longer than any test should wait.
          retry: process.env.CI ? 1 : 0,
        },
      },
    ],
  },
});
