/*
 * Drives a browser through a running site, keeps screenshots with a caption and a length, and
 * turns them into one video file. The functions that film add their stills to a shared reel, whose
 * order is the order of the scenes. The kitchen's page is opened and emptied before the till makes
 * its sale, so that the sale is what appears there. At the end a blank page draws and records the
 * reel and hands the bytes back as text.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Browser, chromium, type Locator, type Page } from '@playwright/test'
import { openTerminal, RESTAURANT, signInCashier } from '../e2e/support/cashier.ts'
import { openOffice } from '../e2e/support/office.ts'
import { findBrowser } from './browser.ts'
import { wholeVideo } from './wholeVideo.ts'

/*
 * Films the overview that visitors are offered, in the demonstration company of a local start:
 *   npm start, and beside it npx tsx scripts/productVideo.ts
 */

const FILE = fileURLToPath(new URL('../public/videos/tillora-overview.mp4', import.meta.url))
/**
 * Window and canvas share this size, so a tap measured on the page is drawn at the same
 * coordinates without scaling.
 */
const SIZE = { width: 1280, height: 720 }
/** Screens stand still most of the time. */
const BITS_PER_SECOND = 700_000

interface Still {
  picture: string
  words: string
  seconds: number
  /** Where a finger comes down at its end. */
  tap?: { x: number; y: number }
}

/**
 * Paths such as `/kitchen` are appended directly, so an address given here has no slash at its
 * end.
 */
const [, , site = 'http://localhost:5180'] = process.argv

class Reel {
  readonly stills: Still[] = []

  /**
   * The target is measured before the picture is taken. A box at x 100 with a width of 80 gives a
   * tap at x 140. Without a target, or when it has no box, the still gets no tap.
   */
  async take(page: Page, words: string, seconds: number, tapped?: Locator): Promise<void> {
    const box = await tapped?.boundingBox()
    const picture = await page.screenshot({ type: 'jpeg', quality: 92 })
    this.stills.push({
      picture: `data:image/jpeg;base64,${picture.toString('base64')}`,
      words,
      seconds,
      tap: box ? { x: box.x + box.width / 2, y: box.y + box.height / 2 } : undefined,
    })
  }

  /**
   * The still shows the screen before the click. The pause afterwards lets the page react before
   * the next still is taken.
   */
  async tap(page: Page, target: Locator, words: string, seconds = 0.9): Promise<void> {
    await this.take(page, words, seconds, target)
    await target.click()
    await page.waitForTimeout(400)
  }
}

async function openPage(browser: Browser): Promise<Page> {
  // Each page has a context of its own, so kitchen, till and office stay signed in side by side.
  const context = await browser.newContext({ viewport: SIZE })
  await context.addInitScript(() => localStorage.setItem('tillora_cookie_consent', '{}'))
  const page = await context.newPage()
  page.setDefaultTimeout(15_000)
  return page
}

async function filmTill(browser: Browser, reel: Reel): Promise<void> {
  const page = await openPage(browser)
  await openTerminal(page, site, 'cpt-t1', RESTAURANT)
  await signInCashier(page, RESTAURANT)
  const start = page.getByRole('button', { name: /^Start Shift/ })
  const departments = page.getByRole('button', { name: /^Kitchen/ }).first()
  // With a shift already open there is no button to start one, so either may come. `isVisible`
  // doesn't wait, which is why this line must.
  await start.or(departments).first().waitFor()
  if (await start.isVisible()) await start.click()
  // Until the messages of signing in have gone.
  await page.waitForTimeout(7000)
  const words = 'Point of sale: an order in a few taps'
  await reel.tap(page, departments, words, 1.2)
  for (const name of ['Avocado on rye', 'Spinach and feta omelette', 'Toasted cheese and tomato'])
    await reel.tap(page, page.getByRole('region', { name: 'Products' }).getByTitle(name), words)
  const paying = 'Paid in cash, by card or both'
  await reel.tap(page, page.getByRole('complementary', { name: 'Order' }).getByText('Cash'), paying)
  const payment = page.getByRole('dialog')
  await payment.getByRole('button', { name: 'Cash' }).click()
  await payment.getByRole('button', { name: 'Exact' }).click()
  await reel.tap(page, payment.getByRole('button', { name: 'Complete Sale' }), paying, 1.6)
}

/** Its first orders are older than any guest would wait. */
async function openKitchen(browser: Browser): Promise<Page> {
  const page = await openPage(browser)
  await openOffice(page, site, 'kitchen@demo.tillora.test', 'overview')
  await page.goto(`${site}/kitchen`)
  await page.waitForTimeout(3000)
  // The locator is looked up anew at each use, so every pass presses whichever button is first by
  // then, until none is left.
  const next = page.getByRole('button', { name: /^(Start Preparing|Complete)$/ }).first()
  while (await next.isVisible()) {
    await next.click()
    await page.waitForTimeout(500)
  }
  return page
}

async function filmKitchen(page: Page, reel: Reel): Promise<void> {
  const start = page.getByRole('button', { name: 'Start Preparing' }).first()
  await start.waitFor()
  await reel.tap(page, start, 'Kitchen display: the order is there at once', 1.8)
  await reel.take(page, 'Kitchen display: the order is there at once', 1.2)
}

async function filmOffice(browser: Browser, reel: Reel): Promise<void> {
  const page = await openPage(browser)
  await openOffice(page, site, 'owner@demo.tillora.test', 'overview')
  const show = async (tab: string, words: string) => {
    await page.goto(`${site}/dashboard?tab=${tab}`)
    await page.waitForTimeout(3000)
    await reel.take(page, words, 2.6)
  }
  await show('overview', 'Every store at a glance')
  await show('stock-distribution', 'Franchise control: head office says who sells what')
  await show('finance', 'Books that the till keeps up to date')
}

async function filmLoyalty(browser: Browser, reel: Reel): Promise<void> {
  const page = await openPage(browser)
  await openOffice(page, site, RESTAURANT.manager, 'loyalty')
  await page.waitForTimeout(3000)
  await reel.take(page, 'Loyalty: guests who come back', 2.6)
}

/** Runs in a page: draws the stills one after the other, and has the browser record what it draws. */
async function develop(options: { stills: Still[]; width: number; height: number; bits: number }) {
  // Only the function's source reaches the page: it can use its argument and the browser's
  // globals, but nothing else from this module.
  const { stills, width, height, bits } = options
  const FADE_S = 0.25
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const paint = canvas.getContext('2d')!
  // All pictures are decoded before recording starts, so no scene waits for one. `Promise.all`
  // keeps them in the order of the stills.
  const pictures = await Promise.all(
    stills.map(async ({ picture }) => {
      const image = new Image()
      image.src = picture
      await image.decode()
      return image
    }),
  )
  const write = (text: string, font: string, colour: string, x: number, y: number) => {
    paint.font = `${font} "Liberation Sans", Arial, sans-serif`
    paint.fillStyle = colour
    paint.fillText(text, x, y)
  }
  const card = (first: string, second: string) => {
    paint.fillStyle = '#1a1a2e'
    paint.fillRect(0, 0, width, height)
    paint.textAlign = 'center'
    write(first, 'bold 76px', '#ffffff', width / 2, height / 2 - 12)
    write(second, '34px', '#00a0e3', width / 2, height / 2 + 52)
    paint.textAlign = 'left'
  }
  const still = (i: number, at: number) => {
    const { words, seconds, tap } = stills[i]!
    paint.drawImage(pictures[i]!, 0, 0, width, height)
    // The circle grows during the last 0.4 seconds. In a still of 0.9 seconds it starts at 0.5
    // with a radius of 14 and ends near 38.
    const since = at - (seconds - 0.4)
    if (tap && since > 0) {
      paint.fillStyle = 'rgb(0 160 227 / 0.45)'
      paint.beginPath()
      // An angle of 7 is more than a full turn (about 6.28), so the circle closes.
      paint.arc(tap.x, tap.y, 14 + 60 * since, 0, 7)
      paint.fill()
    }
    paint.font = 'bold 30px "Liberation Sans", Arial, sans-serif'
    // The font has to be set before measuring. 56 is the margin of 28 on both sides of the words.
    const room = paint.measureText(words).width + 56
    paint.fillStyle = '#1a1a2e'
    // Above the player's own controls.
    const top = height - 160
    paint.fillRect(0, top, room, 60)
    paint.fillStyle = '#00a0e3'
    paint.fillRect(0, top, 8, 60)
    write(words, 'bold 30px', '#ffffff', 28, top + 40)
  }
  const scenes = [
    { seconds: 2, draw: () => card('Tillora', 'The complete restaurant operating system') },
    ...stills.map(({ seconds }, i) => ({ seconds, draw: (at: number) => still(i, at) })),
    { seconds: 2.2, draw: () => card('Try it for 14 days', 'Free, and without a card') },
  ]

  scenes[0]!.draw(0)
  const recorder = new MediaRecorder(canvas.captureStream(25), {
    mimeType: 'video/mp4;codecs=avc1.42E01F',
    videoBitsPerSecond: bits,
  })
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => parts.push(data)
  const stopped = new Promise((stop) => {
    recorder.onstop = stop
  })
  // Recording runs in real time, so it takes as long as the video lasts.
  recorder.start()
  for (const [i, { seconds, draw }] of scenes.entries()) {
    const begun = performance.now()
    // Time comes from the clock and not from counted frames: a slow frame makes a scene coarser,
    // not longer.
    for (let at = 0; at < seconds; at = (performance.now() - begun) / 1000) {
      draw(at)
      // The previous scene is laid over the new one and fades: at 0.05 seconds it still has 0.8 of
      // its strength. After scenes of 1.5 seconds or less the cut is hard, which keeps quick taps
      // crisp.
      if (i > 0 && at < FADE_S && scenes[i - 1]!.seconds > 1.5) {
        paint.globalAlpha = 1 - at / FADE_S
        scenes[i - 1]!.draw(0)
        paint.globalAlpha = 1
      }
      await new Promise(requestAnimationFrame)
    }
  }
  recorder.stop()
  await stopped
  const bytes = new Uint8Array(await new Blob(parts).arrayBuffer())
  let text = ''
  // Goes in pieces, because a call takes only a limited number of arguments. Each byte becomes one
  // character, as `btoa` requires.
  for (let i = 0; i < bytes.length; i += 8192) text += String.fromCharCode(...bytes.subarray(i, i + 8192))
  return btoa(text)
}

const browser = await chromium.launch({ executablePath: findBrowser() })
try {
  const reel = new Reel()
  const kitchen = await openKitchen(browser)
  await filmTill(browser, reel)
  await filmKitchen(kitchen, reel)
  await filmOffice(browser, reel)
  await filmLoyalty(browser, reel)
  const page = await browser.newPage()
  // The runner's compiler puts this helper into the function, and the page has none.
  await page.evaluate('globalThis.__name = (what) => what')
  const video = await page.evaluate(develop, { stills: reel.stills, ...SIZE, bits: BITS_PER_SECOND })
  // Nothing is written until filming and recording have succeeded, so a failure there leaves an
  // earlier video as it was.
  mkdirSync(dirname(FILE), { recursive: true })
  writeFileSync(FILE, wholeVideo(Buffer.from(video, 'base64')))
} finally {
  await browser.close()
}
