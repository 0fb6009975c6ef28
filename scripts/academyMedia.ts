import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { crc32, deflateSync } from 'node:zlib'
import { type Browser, chromium, type Locator, type Page } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { tradeOn } from '../backend/seed/tradeOn'
import { startTestBackend } from '../backend/testing'
import { openTill, RESTAURANT, sell } from '../e2e/support/cashier'
import { findBrowser } from './browser'
import { wholeVideo } from './wholeVideo'

/*
 * Takes the pictures and films of the help articles, and the pictures of the README, from the application itself, with the demonstration company:
 * `npx vite build && npx tsx scripts/academyMedia.ts`. Names behind it choose single ones. Look at them before they are
 * committed: `src/backoffice/academy/media.ts` says what each has to show.
 */

const PROJECT = join(import.meta.dirname, '..')
const SIZE = { width: 1280, height: 720 }
/** Of a film, under the page: what happens there. */
const TEXT_HEIGHT = 48
const [OWNER, SHOP, OPERATOR] = ['owner', 'shop', 'operator'].map((name) => `${name}@demo.tillora.test`)

const backend = await startTestBackend({
  site: () => builtApplication(),
  settings: { TURNSTILE_BYPASS: 'true' },
})

// A day in full swing has more to show.
await tradeOn(backend.context.db)

async function newPage(browser: Browser, height = SIZE.height): Promise<Page> {
  const page = await browser.newPage({
    viewport: { ...SIZE, height },
    baseURL: backend.url,
    serviceWorkers: 'block',
  })
  await page.addInitScript(() => {
    localStorage.setItem('tillora_permissions_wizard_completed', 'true')
    localStorage.setItem('tillora_cookie_consent', '{}')
    window.print = () => {}
  })
  return page
}

async function signIn(page: Page, email: string): Promise<void> {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
}

async function open(page: Page, email: string, address = ''): Promise<void> {
  await page.goto('/auth')
  await signIn(page, email)
  await page.waitForURL(/dashboard/)
  await page.goto(`/dashboard${address}`)
  await page.locator('main h1').first().waitFor()
}

const office = (email: string, address?: string) => (page: Page) => open(page, email, address)

async function openTerminalLogin(page: Page): Promise<void> {
  await page.goto('/terminal-login')
  await page.getByRole('link', { name: 'Sign In' }).click()
  await signIn(page, SHOP!)
  await page.getByLabel('Terminal Username').waitFor()
}

const PICTURES: Record<string, (page: Page) => Promise<unknown>> = {
  async 'portal-switcher'(page) {
    await open(page, OPERATOR!)
    await page.getByRole('button', { name: /switch portal/ }).click()
    await page.getByRole('button', { name: /^Tillora Demo/ }).click()
  },
  'global-dashboard': office(OPERATOR!),
  'customer-dashboard': office(OWNER!),
  'products-management': office(OWNER!, '?tab=products'),
  'finance-chart-of-accounts': office(OWNER!, '?tab=finance'),
  'users-management': office(OWNER!, '?tab=users'),
  'terminals-management': office(OPERATOR!, '?tab=terminals'),
  'pos-terminal-login': openTerminalLogin,
  'clients-list': office(OPERATOR!, '?tab=customers'),
  async 'sales-analytics'(page) {
    await open(page, OWNER!, '?tab=reports&report=monthly-overview')
    await page.getByRole('combobox').filter({ hasText: 'Month to date' }).click()
    await page.getByRole('option', { name: 'Last 30 days' }).click()
    await page.getByText('Daily sales breakdown').waitFor()
    await page.mouse.move(700, 500)
    await page.mouse.wheel(0, 330)
  },
  'learning-academy': office(OWNER!, '?tab=academy'),
  // Where no group is open, all of them are in sight.
  'customer-sidebar-full': office(OWNER!, '?tab=reports'),
  'customer-terminals': office(OWNER!, '?tab=terminals'),
}

/** What the README shows. */
const FRONT_PAGE: typeof PICTURES = {
  async till(page) {
    await openTill(page, '', 'cpt-t1', RESTAURANT)
    for (const name of ['Malva pudding with custard', 'Hand-cut chips', 'Ginger beer 330 ml'])
      await sell(page, name)
    await page.getByPlaceholder(/^Search/).fill('')
  },
  office: office(OWNER!),
}

/** What a film shows, and does: each step says in a line what happens. */
interface Film {
  say: (text: string) => Promise<void>
  press: (target: Locator) => Promise<void>
  type: (target: Locator, text: string) => Promise<void>
}

const FILMS: Record<
  string,
  { prepare: (page: Page) => Promise<unknown>; play: (page: Page, film: Film) => Promise<void> }
> = {
  'pos-login-walkthrough': {
    prepare: openTerminalLogin,
    async play(page, { say, press, type }) {
      await say("Type the terminal's username and password. Head office has them.")
      await type(page.getByLabel('Terminal Username'), 'pta-t1')
      await type(page.getByLabel('Terminal Password'), DEMO_PASSWORD)
      await press(page.getByRole('button', { name: 'Sign In', exact: true }))
      await page.getByPlaceholder('Waiter code').waitFor()
      await say('The till stays signed in. Now type your own code.')
      for (const digit of '2715') await press(page.getByRole('button', { name: digit, exact: true }))
      await press(page.getByRole('button', { name: 'Sign In', exact: true }))
      await page.getByText('Money Counter').waitFor()
      await say('Count the money in the drawer, and start the shift.')
      await press(page.getByRole('button', { name: /^R100:/ }))
      for (const digit of '5') await press(page.getByRole('button', { name: digit, exact: true }))
      await press(page.getByRole('button', { name: /^Start Shift/ }))
      await page.getByPlaceholder(/^Search/).waitFor()
      await say('The till is ready for the first customer.')
    },
  },
  'product-management-walkthrough': {
    prepare: office(OWNER!, '?tab=products'),
    async play(page, { say, press, type }) {
      await say('Press Add Product.')
      await press(page.getByRole('button', { name: 'Add Product' }))
      await say('A short code of your own, the name, and the price with VAT are enough.')
      await type(page.getByLabel('SKU *'), 'RUSK-01')
      await type(page.getByLabel('Product Name'), 'Rooibos rusks')
      await type(page.getByLabel('Sell Price (Incl VAT) *'), '45.50')
      await press(page.getByRole('button', { name: 'Create Product' }))
      await page.getByRole('dialog').waitFor({ state: 'hidden' })
      await say('To change it later, find it and choose it.')
      await type(page.getByRole('searchbox').first(), 'rusks')
      await press(page.getByRole('row', { name: /Rooibos rusks/ }))
      await press(page.getByRole('tab', { name: 'Pricing' }))
      await say('Tills have the new price within seconds.')
      await type(page.getByLabel('Sell Price (Incl VAT)'), '49.90')
      await press(page.getByRole('button', { name: 'Save Stock Card' }))
      await page.getByRole('row', { name: /Rooibos rusks.*R49.90/ }).waitFor()
    },
  },
  'kds-setup-walkthrough': {
    async prepare(page) {
      await open(page, SHOP!)
      await page.goto('/kitchen?tab=stations')
      await page.getByRole('button', { name: 'Add Station' }).scrollIntoViewIfNeeded()
    },
    async play(page, { say, press, type }) {
      await say('Add a station for each place that prepares something.')
      await press(page.getByRole('button', { name: 'Add Station' }))
      await type(page.getByLabel('Station Name'), 'Hot Kitchen')
      await press(page.getByRole('button', { name: 'Create' }))
      await page.getByRole('dialog').waitFor({ state: 'hidden' })
      await say('Choose whose products it prepares, a whole department at a time.')
      await press(page.getByRole('combobox').first())
      await press(page.getByRole('option', { name: /Hot Kitchen/ }))
      await press(page.getByRole('checkbox', { name: 'Burgers' }))
      await press(page.getByRole('button', { name: 'Link to station' }))
      await say("Make a link from the station's menu, and open it on the tablet in the kitchen.")
      await press(page.getByRole('button', { name: 'More for Hot Kitchen' }))
    },
  },
}

/** Screens have few colours: with a palette a picture has a third of the size that the browser gives it. */
async function smallPng(tools: Page, png: Buffer): Promise<Buffer> {
  const { width, height, palette, pixels } = await tools.evaluate(
    async (source) => {
      const image = await createImageBitmap(await (await fetch(source)).blob())
      const { width, height } = image
      const canvas = new OffscreenCanvas(width, height).getContext('2d')!
      canvas.drawImage(image, 0, 0)
      const { data } = canvas.getImageData(0, 0, width, height)
      // Nobody sees the last two bits of a colour.
      const colourAt = (at: number) =>
        ((data[at]! & 252) << 16) | ((data[at + 1]! & 252) << 8) | (data[at + 2]! & 252)
      const counts = new Map<number, number>()
      for (let at = 0; at < data.length; at += 4) {
        const colour = colourAt(at)
        counts.set(colour, (counts.get(colour) ?? 0) + 1)
      }
      const distance = (one: number, other: number) =>
        [16, 8, 0].reduce((sum, bits) => sum + (((one >> bits) & 255) - ((other >> bits) & 255)) ** 2, 0)
      const palette: number[] = []
      for (const [colour] of [...counts].sort((one, other) => other[1] - one[1])) {
        // Grounds are kept as they are. The many greys at the edges of letters would leave no place for a word in red.
        const isNew = palette.length < 24 || palette.every((other) => distance(colour, other) > 80)
        if (isNew && palette.length < 160) palette.push(colour)
      }
      const nearest = new Map(palette.map((colour, index) => [colour, index]))
      const indexOf = (colour: number) => {
        const known = nearest.get(colour)
        if (known !== undefined) return known
        const found = palette.reduce(
          (best, other, index) => (distance(colour, other) < distance(colour, palette[best]!) ? index : best),
          0,
        )
        nearest.set(colour, found)
        return found
      }
      let pixels = ''
      for (let at = 0; at < data.length; at += 4) pixels += String.fromCharCode(indexOf(colourAt(at)))
      return { width, height, palette, pixels: btoa(pixels) }
    },
    `data:image/png;base64,${png.toString('base64')}`,
  )

  const chunk = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), data])
    const ends = [Buffer.alloc(4), Buffer.alloc(4)]
    ends[0]!.writeUInt32BE(data.length)
    ends[1]!.writeUInt32BE(crc32(body))
    return Buffer.concat([ends[0]!, body, ends[1]!])
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, 3], 8)
  const indices = Buffer.from(pixels, 'base64')
  const rows = Array.from({ length: height }, (_, row) => [
    Buffer.alloc(1),
    indices.subarray(row * width, (row + 1) * width),
  ])
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    // White in place of the two bits that were left out.
    chunk(
      'PLTE',
      Buffer.from(
        palette.flatMap((colour) =>
          [16, 8, 0].map((bits) => ((colour >> bits) & 255) | (((colour >> bits) & 255) >> 6)),
        ),
      ),
    ),
    chunk('IDAT', deflateSync(Buffer.concat(rows.flat()), { level: 9 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

/** A dot on the page goes where the hand would. */
async function handOn(page: Page): Promise<(target: Locator) => Promise<void>> {
  await page.evaluate(() => {
    const dot = document.createElement('i')
    dot.id = 'hand'
    dot.style.cssText =
      'position:fixed;z-index:9999;left:0;top:0;width:28px;height:28px;margin:-14px;border-radius:50%;background:#f59e0bb0;border:2px solid white;pointer-events:none;transition:translate .4s;translate:640px 500px'
    document.documentElement.append(dot)
  })
  return async (target) => {
    await target.scrollIntoViewIfNeeded()
    const box = (await target.boundingBox())!
    const [x, y] = [box.x + Math.min(box.width / 2, 200), box.y + box.height / 2]
    await page.evaluate((to) => {
      document.getElementById('hand')!.style.translate = to
    }, `${x}px ${y}px`)
    await pause(600)
    await page.mouse.click(x, y)
    await pause(400)
  }
}

interface Frame {
  data: string
  text: string
  at: number
}

async function record(page: Page, play: (page: Page, film: Film) => Promise<void>): Promise<Frame[]> {
  const frames: Frame[] = []
  let text = ''
  const session = await page.context().newCDPSession(page)
  session.on('Page.screencastFrame', ({ data, sessionId }) => {
    frames.push({ data, text, at: Date.now() })
    void session.send('Page.screencastFrameAck', { sessionId })
  })
  const press = await handOn(page)
  await session.send('Page.startScreencast', { format: 'jpeg', quality: 92 })
  await pause(300)
  await play(page, {
    press,
    async say(next) {
      text = next
      frames.push({ ...frames.at(-1)!, text, at: Date.now() })
      await pause(1800)
    },
    async type(target, typed) {
      await press(target)
      await target.fill('')
      await target.pressSequentially(typed, { delay: 70 })
      await pause(300)
    },
  })
  await pause(2500)
  await session.send('Page.stopScreencast')
  return frames
}

/** Plays the frames as they came, and has the browser record that. */
const encode = (tools: Page, frames: Frame[]): Promise<string> =>
  tools.evaluate(
    async ({ frames, width, height, pageHeight }) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      const paper = canvas.getContext('2d')!
      const pictures = await Promise.all(
        frames.map(async ({ data }) =>
          createImageBitmap(await (await fetch(`data:image/jpeg;base64,${data}`)).blob()),
        ),
      )
      function draw(index: number) {
        paper.fillStyle = '#0f172a'
        paper.fillRect(0, 0, width, height)
        paper.drawImage(pictures[index]!, 0, 0, width, pageHeight)
        paper.fillStyle = 'white'
        paper.font = '600 20px system-ui, sans-serif'
        paper.textAlign = 'center'
        paper.fillText(frames[index]!.text, width / 2, pageHeight + 31)
      }
      draw(0)
      const recorder = new MediaRecorder(canvas.captureStream(12), {
        mimeType: 'video/mp4;codecs=avc1.42E01F',
        videoBitsPerSecond: 900_000,
      })
      const parts: Blob[] = []
      recorder.ondataavailable = ({ data }) => parts.push(data)
      recorder.start()
      const start = performance.now()
      for (const [index, frame] of frames.entries()) {
        const due = frame.at - frames[0]!.at - (performance.now() - start)
        if (due > 0) await new Promise((resolve) => setTimeout(resolve, due))
        draw(index)
      }
      // The recording ends with the last thing that was drawn, and that has to be read.
      for (let tenths = 0; tenths < 20; tenths++) {
        await new Promise((resolve) => setTimeout(resolve, 100))
        draw(frames.length - 1)
      }
      await new Promise((resolve) => {
        recorder.onstop = resolve
        recorder.stop()
      })
      const reader = new FileReader()
      await new Promise((resolve) => {
        reader.onload = resolve
        reader.readAsDataURL(new Blob(parts))
      })
      return String(reader.result).split(',')[1]!
    },
    { frames, ...SIZE, pageHeight: SIZE.height - TEXT_HEIGHT },
  )

const browser = await chromium.launch({ executablePath: findBrowser() })
const chosen = process.argv.slice(2)
const isWanted = ([name]: [string, unknown]) => chosen.length === 0 || chosen.includes(name)
function write(folder: string, file: string, data: Buffer) {
  mkdirSync(join(PROJECT, folder), { recursive: true })
  writeFileSync(join(PROJECT, folder, file), data)
  console.log(`${folder}/${file}: ${Math.round(data.length / 1024)} kB`)
}

const tools = await browser.newPage()
// The compiler names functions by it, also those that run in the browser.
await tools.evaluate('globalThis.__name = (named) => named')
try {
  for (const [folder, pictures] of Object.entries({
    'public/academy': PICTURES,
    'docs/pictures': FRONT_PAGE,
  })) {
    for (const [name, show] of Object.entries(pictures).filter(isWanted)) {
      const page = await newPage(browser)
      await show(page)
      await pause(1500)
      await page.locator('[data-sonner-toast]').first().waitFor({ state: 'detached' })
      write(folder, `${name}.png`, await smallPng(tools, await page.screenshot()))
      await page.context().close()
    }
  }
  for (const [name, { prepare, play }] of Object.entries(FILMS).filter(isWanted)) {
    const page = await newPage(browser, SIZE.height - TEXT_HEIGHT)
    await prepare(page)
    await pause(1000)
    write(
      'public/videos',
      `${name}.mp4`,
      wholeVideo(Buffer.from(await encode(tools, await record(page, play)), 'base64')),
    )
    await page.context().close()
  }
} finally {
  await browser.close()
  await backend.close()
}
