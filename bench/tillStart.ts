import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { chromium } from '@playwright/test'
import { buildApplication, builtApplication } from '../backend/application'
import { newTenant, startTestBackend } from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import { startBareBrowser } from './bareBrowser'
import { fillShelves } from './catalogue'
import type { Figure } from './run'
import { openShift, SLOWDOWN, setUpDevice, signIn } from './tillScreen'

const STARTS = 7
/** How long a person takes for his code. It doesn't count. */
const TYPING_MS = 1000
/** Until the device has kept the application, the catalogue and who works here. */
const KEPT_MS = 5000

/*
 * Looks only when the page changes, and notes when the frame has been drawn in which the wanted thing stands. A script
 * as text: the runner's compiler would put helpers into a function that the page lacks.
 */
const WATCH = `
  addEventListener('keydown', (event) => { if (event.key === 'Enter') window.enteredAt = event.timeStamp }, true)
  window.untilShown = (selector) => new Promise((resolve) => {
    const look = () => {
      // The till is drawn while its launcher still covers it.
      if (!document.querySelector(selector)?.checkVisibility()) return
      observer.disconnect()
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => resolve(performance.now())
        port2.postMessage(0)
      })
    }
    const observer = new MutationObserver(look)
    observer.observe(document, { childList: true, subtree: true })
    look()
  })
`

/** In the browser's own words: the launcher's field, and the first product. */
const LAUNCHER = `untilShown('[placeholder="Waiter code"]')`
const PRODUCT = `untilShown('section[aria-label=Products] button[title]')`

/** A device on which this till has been open before, with all that it kept of that. */
async function prepareDevice(profile: string): Promise<{ url: string; code: string }> {
  const backend = await startTestBackend({ site: () => builtApplication() })
  const options = { executablePath: findBrowser(), viewport: { width: 1366, height: 768 } }
  const device = await chromium.launchPersistentContext(profile, options)
  try {
    const tenant = await newTenant(backend)
    await fillShelves(backend, tenant)
    await openShift(backend, tenant)
    const page = await device.newPage()
    await setUpDevice(page, backend, tenant)
    for (let visit = 0; visit < 2; visit++) {
      await page.goto(`${backend.url}/pos`)
      await signIn(page, tenant)
      await pause(KEPT_MS)
    }
    return { url: backend.url, code: tenant.people.cashier.waiterCode! }
  } finally {
    await device.close()
    // From here on nothing answers any more.
    await backend.close()
  }
}

/** From the address to the launcher, and from the code to the first product that can be tapped. */
async function timeStart(profile: string, url: string, code: string) {
  const browser = await startBareBrowser(profile)
  try {
    const page = await browser.newPage()
    const noLine = { offline: true, latency: 0, downloadThroughput: -1, uploadThroughput: -1 }
    await page.tell('Network.overrideNetworkState', noLine)
    await page.tell('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
    const start = Date.now()
    await page.tell('Page.navigate', { url: `${url}/pos` })
    await page.ask(WATCH)
    const launcherAt = await page.ask<number>(`${LAUNCHER}.then((at) => performance.timeOrigin + at)`)
    await pause(TYPING_MS)
    for (const key of [...code, 'Enter']) void page.press(key)
    const signInMs = await page.ask<number>(`${PRODUCT}.then((at) => at - enteredAt)`)
    return { launcherMs: launcherAt - start, signInMs }
  } finally {
    await browser.close()
  }
}

const median = (times: number[]) => times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)]!

/** The till opened in a browser that has just been started, without a line, in a production build with 10,000 products. */
export async function measureTillStart(): Promise<Figure[]> {
  await buildApplication(() => {})
  const profile = mkdtempSync(join(tmpdir(), 'till-start-'))
  try {
    const { url, code } = await prepareDevice(profile)
    const starts: Awaited<ReturnType<typeof timeStart>>[] = []
    while (starts.length < STARTS) starts.push(await timeStart(profile, url, code))
    const totals = starts.map(({ launcherMs, signInMs }) => launcherMs + signInMs)
    const what = 'opening cold without a line'
    return [
      { what: `${what}, to the first product, median`, value: median(totals), unit: 'ms', aim: 1500 },
      { what: `${what}, to the first product, best`, value: Math.min(...totals), unit: 'ms' },
      {
        what: `${what}, to the launcher`,
        value: median(starts.map((start) => start.launcherMs)),
        unit: 'ms',
      },
      {
        what: 'from the code to the first product',
        value: median(starts.map((start) => start.signInMs)),
        unit: 'ms',
      },
    ]
  } finally {
    rmSync(profile, { recursive: true, force: true })
  }
}
