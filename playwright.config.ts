import { defineConfig } from '@playwright/test'
import { findBrowser } from './scripts/browser'

// Each journey starts a backend of its own that serves the production build in dist/.
export default defineConfig({
  testDir: 'e2e',
  timeout: 120_000,
  expect: { timeout: 20_000 },
  retries: 1,
  forbidOnly: Boolean(process.env.CI),
  reporter: 'list',
  use: {
    launchOptions: { executablePath: findBrowser() },
    trace: 'retain-on-failure',
  },
})
