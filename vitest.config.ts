import { configDefaults, defineConfig } from 'vitest/config';

const browserTests = '**/*.browser.test.ts';

export default defineConfig({
  test: {
    exclude: [...configDefaults.exclude, 'e2e/**', 'dist/**'],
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
          testTimeout: 30_000,
          hookTimeout: 30_000,
          // On a busy machine a browser can take longer than any test should wait.
          retry: process.env.CI ? 1 : 0,
        },
      },
    ],
  },
});
