import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type CDPSession, chromium, type Page } from '@playwright/test'
import { build, preview } from 'vite'
import { findBrowser } from '../scripts/browser'
import { SEARCH_PAUSE_MS } from '../src/pos/catalogue/productGrid'
import { countElements, type Floor, middle, openFloor } from './floor'
import type { Figure } from './run'

const ROOT = fileURLToPath(new URL('..', import.meta.url))
const PAGE = 'bench/tillGridPage/index.html'
const PRODUCTS = 10_000
/** What a cheap till has left of the processor on which this runs. */
const SLOWDOWN = 4
const TAPS = 60
const SEARCHES = ['rice', 'milk 2', 'gouda', 'flat white', 'water']
const PREPARED_AFTER_MS = 3000
/** Long enough for all that a key sets going, also for what comes after the next frame. */
const QUIET_MS = 250
/** A key of the search sets something going only after its pause. */
const KEY_MS = SEARCH_PAUSE_MS + 2 * QUIET_MS
/** For so long a quick finger rests on the screen; the tile sells when it is lifted. */
const FINGER_MS = 60

/*
 * Notes when the finger or the key came, and when the last change that followed stood on the screen: of texts, which
 * are what a search is read by, and of pictures, which come after them. A script as text: the runner's compiler would
 * put helpers into a function that the page lacks.
 */
const TIME_CHANGES = `
  window.timed = []
  let askedAt = 0
  for (const kind of ['pointerup', 'keydown']) {
    addEventListener(kind, (event) => timed.push({ from: askedAt = event.timeStamp, ms: 0, pictureMs: 0 }), true)
  }
  const channel = new MessageChannel()
  // What changed is looked through when the time is taken: before, it would cost a part of what is measured.
  const shown = []
  channel.port1.onmessage = () => {
    const now = performance.now()
    const { from, records } = shown.shift()
    const what = records.every(areOfPictures) ? 'pictureMs' : 'ms'
    timed.find((entry) => entry.from === from)[what] = now - from
  }
  const isPicture = (node) => node.localName === 'img' || node.localName === 'svg'
  const areOfPictures = ({ type, addedNodes, removedNodes }) =>
    type === 'childList' && [...addedNodes, ...removedNodes].every(isPicture)
  window.watch = (selector) => {
    new MutationObserver((records) => {
      const change = { from: askedAt, records }
      requestAnimationFrame(() => {
        shown.push(change)
        channel.port2.postMessage(null)
      })
    }).observe(document.querySelector(selector), { childList: true, subtree: true, characterData: true })
  }
`

const TILE = 'section[aria-label=Products] button[title]:has(img, svg):has-text("incl.")'

const inOrder = (times: number[]) => times.filter((ms) => ms > 0).sort((one, other) => one - other)

async function timesOf(page: Page, act: () => Promise<void>) {
  await page.evaluate('timed.length = 0')
  await act()
  const times = (await page.evaluate('timed')) as { ms: number; pictureMs: number }[]
  return {
    texts: inOrder(times.map(({ ms }) => ms)),
    pictures: inOrder(times.map(({ pictureMs }) => pictureMs)),
  }
}

const percentile95 = (sorted: readonly number[]) => sorted[Math.ceil(sorted.length * 0.95) - 1]!

/**
 * With bare touches: a locator first looks for its element and asks what lies above it, and those scripts would run on
 * the slowed processor in the midst of what is timed.
 */
async function tapTiles(page: Page, client: CDPSession, floor: Floor): Promise<void> {
  const tiles = page.locator(TILE)
  const boxes = await Promise.all((await tiles.all()).map((tile) => tile.boundingBox()))
  const places = boxes.map((box) => ({ x: box!.x + box!.width / 2, y: box!.y + box!.height / 2 }))
  for (let tap = 0; tap < TAPS; tap++) {
    await client.send('Input.dispatchTouchEvent', {
      type: 'touchStart',
      touchPoints: [places[tap % places.length]!],
    })
    await page.waitForTimeout(FINGER_MS)
    await client.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    await page.waitForTimeout(QUIET_MS)
    await floor.take()
    // Each page once: half of the taps bring a new line, half one more of a line that is there.
    if (tap % 30 === 29) {
      await page.getByRole('button', { name: 'Next' }).tap()
      await page.waitForTimeout(QUIET_MS)
    }
  }
}

async function search(page: Page, floor: Floor): Promise<void> {
  const field = page.getByRole('searchbox')
  await field.focus()
  for (const text of SEARCHES) {
    for (const key of text) {
      await page.keyboard.press(key)
      await page.waitForTimeout(KEY_MS)
      await floor.take()
    }
    await field.fill('')
    await page.waitForTimeout(KEY_MS)
  }
}

/** A first tap shows what a line is made of. */
async function elementsOfLine(page: Page): Promise<number> {
  await page.locator(TILE).first().tap()
  return countElements(page.locator('ol[aria-label=Order]'))
}

/** The selling side of a till in a production build, with a full catalogue. */
export async function measureTillGrid(): Promise<Figure[]> {
  const outDir = await mkdtemp(join(tmpdir(), 'till-grid-'))
  await build({
    root: ROOT,
    logLevel: 'error',
    // Nobody answers there: the figures are the device's own.
    define: { 'import.meta.env.VITE_BACKEND_URL': '"http://127.0.0.1:1"' },
    build: { outDir, emptyOutDir: true, rolldownOptions: { input: join(ROOT, PAGE) } },
  })
  const server = await preview({ root: ROOT, build: { outDir }, preview: { port: 5531, host: '127.0.0.1' } })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const device = await browser.newContext({ viewport: { width: 1366, height: 768 }, hasTouch: true })
    const page = await device.newPage()
    await page.addInitScript({ content: TIME_CHANGES })
    await page.goto(`${server.resolvedUrls!.local[0]}${PAGE}?products=${PRODUCTS}`)
    await page.getByText(`1 / ${Math.ceil(PRODUCTS / 15)}`).waitFor()
    // The sounds and the search are prepared when the till has nothing else to do.
    await page.waitForTimeout(PREPARED_AFTER_MS)
    const client = await page.context().newCDPSession(page)
    await client.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
    await page.evaluate('watch("ol[aria-label=Order]")')
    const line = await elementsOfLine(page)
    const ofTap = await openFloor(page, SLOWDOWN, { removed: 0, added: line })
    const { texts: taps } = await timesOf(page, () => tapTiles(page, client, ofTap))
    await page.evaluate('watch("section[aria-label=Products]")')
    const results = await countElements(page.locator('section[aria-label=Products]'))
    const ofKey = await openFloor(page, SLOWDOWN, { removed: results, added: results })
    const { texts: keys, pictures } = await timesOf(page, () => search(page, ofKey))
    if (taps.length < TAPS * 0.9 || keys.length < 20)
      throw new Error(`Only ${taps.length} taps and ${keys.length} keys told`)
    const tap = 'from a tap to the line on the screen'
    const key = 'from the pause after a key to its results'
    const unit = 'ms'
    return [
      { what: `${tap}, median`, value: middle(taps), unit, floor: middle(await ofTap.times()), aim: 2 },
      { what: `${tap}, 95 of 100`, value: percentile95(taps), unit },
      {
        what: `${key}, median`,
        value: middle(keys) - SEARCH_PAUSE_MS,
        unit,
        floor: middle(await ofKey.times()),
        aim: 2,
      },
      { what: `${key}, 95 of 100`, value: percentile95(keys) - SEARCH_PAUSE_MS, unit },
      {
        what: 'from a key to its results, with the pause that the search waits',
        value: percentile95(keys),
        unit: 'ms',
      },
      { what: 'from a key to the pictures of its results', value: percentile95(pictures), unit: 'ms' },
    ]
  } finally {
    await browser.close()
    await server.close()
    await rm(outDir, { recursive: true })
  }
}
