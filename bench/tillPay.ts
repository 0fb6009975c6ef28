import { type CDPSession, chromium, type Locator, type Page } from '@playwright/test'
import { buildApplication, builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import { countElements, type Floor, middle, openFloor } from './floor'
import type { Figure } from './run'

const PORT = 5541
const PRODUCTS = 10_000
/** What a cheap till has left of the processor on which this runs. */
const SLOWDOWN = 4
/** A line by satellite, or a full mobile cell. */
const LATENCY_MS = 500
const SALES = 15
/** A till takes quicker touches for one that bounces. */
const HAND_MS = 120
/** How long a finger rests on the screen. */
const FINGER_MS = 70

/** The demonstration company's shop, and its cashier. */
const SHOP = { manager: 'shop@demo.tillora.test', password: 'tillora-demo', terminal: 'pta-t1', code: '2715' }

async function fillShelves({ context }: Backend): Promise<void> {
  await context.db.query(
    `with place as (
       select b.id as branch_id, b.customer_id from terminals t join branches b on b.id = t.branch_id
       where t.username = $1
     ), added as (
       insert into products (customer_id, name, sku, retail_incl, base_price)
       select customer_id, 'Article ' || at, 'BENCH-' || at, 10 + at % 90, (10 + at % 90) / 1.15
       from place, generate_series(1, ${PRODUCTS}) as at
       returning id
     )
     insert into branch_products (branch_id, product_id) select branch_id, added.id from place, added`,
    [SHOP.terminal],
  )
}

async function openTill(page: Page, url: string): Promise<void> {
  await page.goto(`${url}/terminal-login`)
  // The figures are about paying, and not about the cashier's code after each sale.
  await page.evaluate(`localStorage.setItem('terminal_settings_v2', JSON.stringify({ lockMode: 'never' }))`)
  await page.getByRole('link', { name: 'Sign In' }).click()
  await page.getByLabel('Email').fill(SHOP.manager)
  await page.getByLabel('Password').fill(SHOP.password)
  await page.keyboard.press('Enter')
  await page.getByLabel('Terminal Username').fill(SHOP.terminal)
  await page.getByLabel('Terminal Password').fill(SHOP.password)
  await page.keyboard.press('Enter')
  await page.getByPlaceholder('Waiter code').waitFor()
  await page.keyboard.type(SHOP.code)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: /^Start Shift/ }).click()
}

/*
 * From the touch that accepts the payment to the frame in which the dialog is gone and the order empty. It looks only
 * when the page changes: asking before each frame would itself cost a slow device several milliseconds a sale. A timer
 * would tell the end of the frame too late: the browser lets the finger that leaves the screen, and the frames after
 * it, go first. A script as text: the runner's compiler would put helpers into a function that the page lacks.
 */
const TIME_PAYMENT = `
  addEventListener('pointerdown', ({ target, timeStamp }) => {
    if (!target.closest('button')?.textContent.includes('Complete Sale')) return
    const order = document.querySelector('aside[aria-label=Order]')
    const observer = new MutationObserver(() => {
      if (document.querySelector('[role=dialog]') || !order.textContent.includes('No items in order')) return
      observer.disconnect()
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => {
          tellPaid(performance.now() - timeStamp)
          port1.close()
        }
        port2.postMessage(0)
      })
    })
    observer.observe(document.body, { childList: true, subtree: true })
  }, true)
`

/** What most customers buy is on the till's first view. */
const favourite = (page: Page) =>
  page.locator('section', { hasText: 'Favourite Items' }).getByRole('button').first()

/**
 * As a finger does it: it still rests on the screen when the next step has come up under it. And without the questions
 * that the runner asks the page before its own taps.
 */
async function touch(page: Page, button: Locator): Promise<void> {
  const { x, y, width, height } = (await button.boundingBox())!
  const client = await page.context().newCDPSession(page)
  const point = { x: x + width / 2, y: y + height / 2 }
  await client.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [point] })
  await page.waitForTimeout(FINGER_MS)
  await client.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await client.detach()
}

async function sell(page: Page): Promise<number> {
  const payment = page.getByRole('dialog')
  const order = page.getByRole('complementary', { name: 'Order' })
  const exact = payment.getByRole('button', { name: 'Exact' })
  for (const button of [
    favourite(page),
    order.getByRole('button', { name: 'Cash' }),
    payment.getByRole('button', { name: 'Cash' }),
    exact,
  ]) {
    // On a busy machine one touch may count for both buttons "Cash", which lie over each other.
    if (button !== exact && (await exact.isVisible())) continue
    await touch(page, button)
    await page.waitForTimeout(HAND_MS)
  }
  const paid = page.evaluate<number>('new Promise((resolve) => { window.tellPaid = resolve })')
  await touch(page, payment.getByRole('button', { name: 'Complete Sale' }))
  const ms = await paid
  // The till is ready before the hand is: touched at once, it would see a finger that bounces.
  await page.waitForTimeout(HAND_MS)
  return ms
}

async function timesOfSales(page: Page, floor: Floor): Promise<number[]> {
  const times: number[] = []
  for (let sale = 0; sale < SALES; sale++) {
    times.push(await sell(page))
    await floor.take()
  }
  return times.sort((one, other) => one - other)
}

/** The payment and the paid order go, and an empty order stands there. */
async function openFloorOfSale(page: Page): Promise<Floor> {
  const order = page.getByRole('complementary', { name: 'Order' })
  const added = await countElements(order)
  await touch(page, favourite(page))
  await touch(page, order.getByRole('button', { name: 'Cash' }))
  const payment = page.getByRole('dialog')
  await payment.getByRole('button', { name: 'Cash' }).waitFor()
  const removed =
    (await countElements(page.locator('aside[aria-label=Order]'))) + (await countElements(payment))
  const floor = await openFloor(page, SLOWDOWN, { removed, added })
  await payment.getByRole('button', { name: 'Close' }).click()
  await payment.waitFor({ state: 'hidden' })
  return floor
}

const lineOf = (client: CDPSession, offline: boolean) =>
  client.send('Network.emulateNetworkConditions', {
    offline,
    latency: LATENCY_MS,
    downloadThroughput: -1,
    uploadThroughput: -1,
  })

/** The whole till in a production build, with a full catalogue, on a slow device and a slow line. */
export async function measureTillPay(): Promise<Figure[]> {
  await buildApplication(() => {})
  const backend = await startTestBackend({
    port: PORT,
    site: () => builtApplication(),
    settings: { TURNSTILE_BYPASS: 'true' },
  })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    await fillShelves(backend)
    const device = await browser.newContext({ viewport: { width: 1366, height: 768 }, hasTouch: true })
    const page = await device.newPage()
    // This till has no printer, and the browser's own print dialog would take the touches.
    await page.addInitScript({ content: `window.print = () => {}; ${TIME_PAYMENT}` })
    await openTill(page, backend.url)
    await sell(page)
    const client = await page.context().newCDPSession(page)
    await client.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
    const figures: Figure[] = []
    for (const road of ['online, 500 ms away', 'offline'] as const) {
      await lineOf(client, road === 'offline')
      const floor = await openFloorOfSale(page)
      const times = await timesOfSales(page, floor)
      const what = `from Pay to a till ready for the next customer, ${road}`
      figures.push(
        {
          what: `${what}, median`,
          value: middle(times),
          unit: 'ms',
          floor: middle(await floor.times()),
          aim: 3,
        },
        { what: `${what}, worst`, value: times.at(-1)!, unit: 'ms' },
      )
    }
    return figures
  } finally {
    await browser.close()
    await backend.close()
  }
}
