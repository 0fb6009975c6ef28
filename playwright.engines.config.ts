import { defineConfig } from '@playwright/test'
import { ENGINES, missingFor } from './e2e/engines/drivers'

const missing = ENGINES.flatMap(missingFor)
if (missing.length > 0) {
  console.error(
    `These journeys run in Firefox and in WebKit, the engine of Safari. Debian has both: apt-get install ${missing.join(' ')}`,
  )
  process.exit(1)
}

// Each journey starts a backend of its own that serves the production build in dist/.
export default defineConfig({
  testDir: 'e2e/engines',
  testMatch: '*.journey.ts',
  timeout: 300_000,
  expect: { timeout: 30_000 },
  retries: 1,
  forbidOnly: Boolean(process.env.CI),
  reporter: 'list',
  projects: ENGINES.map((name) => ({ name })),
})
