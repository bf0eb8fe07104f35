import { configDefaults, defineConfig } from 'vitest/config';

const browserTests = '**/*.browser.test.ts';
const pageTests = 'page/**/*.test.{ts,tsx}';

export default defineConfig({
  test: {
    exclude: [...configDefaults.exclude, 'e2e/**', 'dist/**'],
    setupFiles: ['tools/patient-tests.ts'],
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
    projects: [
      { extends: true, test: { name: 'unit', exclude: [browserTests, pageTests] } },
      {
        extends: true,
        test: {
          name: 'page',
          include: [pageTests],
          exclude: [browserTests],
          isolate: false,
          setupFiles: ['page/testing/as-in-new-process.ts'],
        },
      },
      // Each of them starts a browser.
      {
        extends: true,
        test: {
          name: 'browser',
          include: [browserTests],
          retry: process.env.CI ? 1 : 0,
          globalSetup: 'page/testing/built-screens.ts',
        },
      },
    ],
  },
});
