import { chromium } from '@playwright/test'
import { buildApplication, builtApplication } from '../backend/application'
import { startTestBackend } from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import type { Figure } from './run'

/** What people open first, with the most that it may load. */
const PAGES: [path: string, aimKb: number][] = [
  ['/auth', 250],
  ['/terminal-login', 250],
]

/** Compressed bytes of everything that a page fetches before it is at rest, and the time until it can be used. */
export async function measureFirstLoad(): Promise<Figure[]> {
  await buildApplication(() => {})
  const backend = await startTestBackend({ site: () => builtApplication() })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const figures: Figure[] = []
    for (const [path, aim] of PAGES) {
      const context = await browser.newContext({ serviceWorkers: 'block' })
      const page = await context.newPage()
      const client = await context.newCDPSession(page)
      await client.send('Network.enable')
      let bytes = 0
      client.on('Network.loadingFinished', ({ encodedDataLength }) => {
        bytes += encodedDataLength
      })
      const start = performance.now()
      await page.goto(backend.url + path)
      // A field, or on a device that nobody has activated yet the way to the manager's sign-in.
      await page.locator('main').locator('input, a, button').first().waitFor()
      const usable = performance.now() - start
      await page.waitForLoadState('networkidle')
      figures.push(
        { what: `${path}, compressed`, value: bytes / 1000, unit: 'kB', aim },
        { what: `${path}, until it can be used`, value: usable, unit: 'ms' },
      )
      await context.close()
    }
    return figures
  } finally {
    await browser.close()
    await backend.close()
  }
}
