import { defineConfig } from '@playwright/test';
import { findBrowserPath } from './host/platform/browser-places.mjs';

/** They begin first, so that no processor idles at the end. */
const LONG = /(mirror|preview|profiles|review|workforce)\.test\.ts/;

export default defineConfig({
  testDir: 'e2e',
  fullyParallel: true,
  // They often wait: more than the usual half of the processors keeps all of them busy.
  workers: '75%',
  forbidOnly: Boolean(process.env.CI),
  // Generous: a machine that is busy with something else is slow, not broken.
  timeout: 180_000,
  expect: { timeout: 30_000 },
  retries: process.env.CI ? 1 : 0,
  reporter: 'list',
  use: {
    launchOptions: {
      executablePath: findBrowserPath(process) ?? '',
      chromiumSandbox: process.getuid?.() !== 0,
      // Else every page gets three hidden ones: a spare, and two for the lists below an address bar.
      args: [
        '--disable-features=SpareRendererForSitePerProcess,WebUIOmniboxPopup,WebUIOmniboxAimPopup',
      ],
    },
    // Motion is drawn by the processor where there is no graphics card.
    contextOptions: { reducedMotion: 'reduce' },
  },
  projects: [
    { name: 'long', testMatch: LONG },
    { name: 'others', testIgnore: LONG },
  ],
});
