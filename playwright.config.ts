import { defineConfig } from '@playwright/test';
import { launchOptions } from './scripts/chromium.mjs';
import { ensureUtf8 } from './scripts/locale.mjs';

ensureUtf8(); // for the programs that journeys start

export default defineConfig({
  testDir: 'tests',
  outputDir: 'test-results',
  fullyParallel: true,
  workers: '75%',
  // A journey that fails now and then has found a race, in the program or in itself. On CI it stops nobody's work, but is named at the end.
  retries: process.env.CI ? 1 : 0,
  // These only end what waits in vain, and must be long enough for a machine that is busy with other work.
  timeout: 120_000,
  expect: { timeout: 60_000 },
  reporter: process.env.CI ? 'line' : 'list',
  use: {
    viewport: { width: 1600, height: 1050 },
    locale: 'de-DE',
    timezoneId: 'Europe/Berlin',
    launchOptions: launchOptions(),
  },
});
