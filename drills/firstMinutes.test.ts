import { setTimeout as pause } from 'node:timers/promises'
import { type Browser, chromium } from '@playwright/test'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { Backend } from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import { randomFrom } from './random'
import {
  openLine,
  openRealShop,
  salesOf,
  sellBread,
  signedInStorage,
  signInCashier,
  startSite,
} from './realTill'
import { MOST_MS, seedsToPlay } from './settings'

/*
 * A new till's line breaks at random moments while the application arrives. It opens as soon as the line is back, gets all
 * that it needs for a start without one, and sells either way.
 */
const SEEDS = seedsToPlay(2)
const BREAKS = 4
/** By then a busy machine has long loaded everything once. */
const LONGEST_MS = 4000

let backend: Backend
let browser: Browser
beforeAll(async () => {
  backend = await startSite()
  browser = await chromium.launch({ executablePath: findBrowser() })
}, MOST_MS)
afterAll(async () => {
  await browser.close()
  await backend.close()
})

it.each(SEEDS)('opens and sells whenever its line broke (seed %i)', { timeout: MOST_MS }, async (seed) => {
  const random = randomFrom(seed)
  const tenant = await openRealShop(backend)
  const line = await openLine(backend)
  const device = await browser.newContext({ storageState: await signedInStorage(backend, tenant, line.url) })
  device.setDefaultTimeout(MOST_MS / 2)
  try {
    const page = await device.newPage()
    await page.addInitScript(() => {
      window.print = () => {}
    })
    const reload = () => page.goto(`${line.url}/pos`, { waitUntil: 'commit' }).catch(() => {})
    void reload()
    for (let breaks = 0; breaks < BREAKS; breaks++) {
      await pause(random.upTo(LONGEST_MS))
      line.cut()
      await pause(random.upTo(1000))
      if (random.chance(0.5)) void reload()
      await pause(random.upTo(LONGEST_MS / 2))
      line.mend()
    }
    // A browser that never got a page at all shows its own, and people reload that.
    if (page.url().startsWith('chrome-error:')) await reload()
    await signInCashier(page, tenant)
    await sellBread(page)

    const isWhole = () =>
      page.evaluate(
        async () => (await caches.match('/', { cacheName: 'tillora-app-shell-v9' })) !== undefined,
      )
    await vi.waitFor(async () => expect(await isWhole()).toBe(true), { timeout: MOST_MS / 2, interval: 200 })
    line.cut()
    await page.reload()
    await signInCashier(page, tenant)
    await sellBread(page)
    line.mend()
    await vi.waitFor(async () => expect(await salesOf(backend, tenant)).toBe(2), {
      timeout: MOST_MS / 2,
      interval: 200,
    })
  } finally {
    await device.close()
    line.close()
  }
})
