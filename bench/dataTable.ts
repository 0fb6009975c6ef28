/*
 * Builds the gallery page for production, serves it locally and records the time between animation
 * frames while the browser scrolls the data table. The recorder runs in the page and the gestures
 * come from outside through the DevTools protocol, so the scrolling adds no script to what is
 * measured. The sorted frame times then give the worst and the median frame.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from '@playwright/test'
import { build, preview } from 'vite'
import { findBrowser } from '../scripts/browser'
import type { Figure } from './run'

const ROOT = fileURLToPath(new URL('..', import.meta.url))
const PAGE = 'src/ui/gallery/office.html'
const SCREEN = { width: 1440, height: 900 }
const SETTLE_MS = 1000
/**
 * A negative distance scrolls down, and speed is in pixels per second. The first three gestures
 * thus last about two seconds each (4,000 / 2,000) and the last one second, back up.
 */
const GESTURES = [
  // A steady read, a hurried one, and flicks over thousands of rows.
  { yDistance: -4_000, speed: 2_000 },
  { yDistance: -20_000, speed: 10_000 },
  { yDistance: -120_000, speed: 60_000 },
  { yDistance: 60_000, speed: 60_000 },
]

// Scripts are texts: the runner's compiler would put helpers into a function that the page lacks.
const TIME_FRAMES = `
  window.frameTimes = []
  let last = performance.now()
  requestAnimationFrame(function tick(now) {
    frameTimes.push(now - last)
    last = now
    requestAnimationFrame(tick)
  })
`

async function scrollAndTime(page: Page): Promise<number[]> {
  // The grid's parent is the element that scrolls, so the gestures are aimed at the middle of its
  // box.
  const box = await page.locator('[role=grid]').locator('..').boundingBox()
  if (!box) throw new Error('The data table is not on the page.')
  await page.evaluate(TIME_FRAMES)
  const client = await page.context().newCDPSession(page)
  for (const gesture of GESTURES) {
    // Each call is answered when its gesture has ended, so the gestures never overlap.
    await client.send('Input.synthesizeScrollGesture', {
      x: box.x + box.width / 2,
      y: box.y + box.height / 2,
      gestureSourceType: 'mouse',
      ...gesture,
    })
  }
  // Without this check, gestures that missed the table would yield the excellent times of a page
  // at rest.
  const scrolled = await page.evaluate(`document.querySelector('[role=grid]').parentElement.scrollTop`)
  if (scrolled === 0) throw new Error('The data table did not scroll.')
  // The first entry runs from the start of the script to the first callback, which isn't a whole
  // frame.
  return (await page.evaluate('frameTimes.slice(1)')) as number[]
}

/** Scrolls 10,000 products in a production build and times every frame. */
export async function measureDataTable(): Promise<Figure[]> {
  const outDir = await mkdtemp(join(tmpdir(), 'data-table-'))
  await build({
    root: ROOT,
    logLevel: 'error',
    build: { outDir, emptyOutDir: true, rolldownOptions: { input: join(ROOT, PAGE) } },
  })
  const server = await preview({
    root: ROOT,
    build: { outDir },
    preview: { port: 5439, host: '127.0.0.1' },
  })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const page = await browser.newPage()
    await page.setViewportSize(SCREEN)
    // The build keeps the page's path below the root, so the same `PAGE` serves as input and as
    // address.
    await page.goto(`${server.resolvedUrls!.local[0]}${PAGE}`)
    // A drawn row shows that the table has its data, which the page's load event alone doesn't.
    await page.locator('[role=grid] [data-index="5"]').waitFor()
    // What the opening of the page leaves to do isn't scrolling.
    await page.waitForTimeout(SETTLE_MS)
    // Needs the comparison, as a plain sort would order numbers as text and put 100 before 16. The
    // worst frame is then the last.
    const frames = (await scrollAndTime(page)).sort((a, b) => a - b)
    const what = 'scrolling 10,000 rows'
    return [
      { what: `${what}, worst frame`, value: frames.at(-1)!, unit: 'ms', aim: 32 },
      { what: `${what}, median frame`, value: frames[Math.floor(frames.length / 2)]!, unit: 'ms' },
    ]
  } finally {
    // The folder goes last, because the server still serves from it.
    await browser.close()
    await server.close()
    await rm(outDir, { recursive: true })
  }
}
