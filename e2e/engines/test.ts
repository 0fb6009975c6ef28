import { writeFileSync } from 'node:fs'
import { test as base } from '@playwright/test'
import { builtApplication } from '../../backend/application'
import { type Backend, startTestBackend } from '../../backend/testing'
import { type Engine, startBrowser } from './drivers'
import { Line } from './line'
import { Screen } from './screen'

interface Fixtures {
  /** A browser of its own, as a new device has it. */
  device: Screen
  site: Backend & { line: Line }
}

/** A journey with a backend of its own, in the browser after which its project is called. */
export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads from it which fixtures this one uses
  site: async ({}, use) => {
    const line = new Line()
    const backend = await startTestBackend({
      site(server) {
        line.lead(server)
        return builtApplication()
      },
      settings: { TURNSTILE_BYPASS: 'true' },
    })
    await use({ ...backend, line })
    await backend.close()
  },
  device: async ({ site: _ }, use, info) => {
    const driver = await startBrowser(info.project.name as Engine)
    await use(new Screen(driver))
    if (info.status !== info.expectedStatus) {
      writeFileSync(info.outputPath('screen.png'), await driver.picture())
    }
    await driver.close()
  },
})

export { expect } from '@playwright/test'
