import { type CDPSession, chromium, type Page } from '@playwright/test'
import { buildApplication, builtApplication } from '../backend/application'
import { type Backend, newTenant, startTestBackend, type Tenant, trustDevice } from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import { fillShelves } from './catalogue'
import { countElements, type Floor, middle, openFloor } from './floor'
import type { Figure } from './run'

/** What a cheap till has left of the processor on which this runs. */
export const SLOWDOWN = 4
const TAPS = 60
const SALES = 500
const FIRST_SALES = 50
/** The till's logs are still filling up. Sales that something held on to, at 2 kB each, would take twice as much. */
const MOST_HELD_MB = 0.5
/** Printed pages stay that long, in frames of their own. */
const FRAMES_GONE_MS = 16_000

/*
 * Notes the last touch, and when the order next stood on the screen as it was wanted. A script as text: the runner's
 * compiler would put helpers into a function that the page lacks.
 */
const TIMER = `
  // Nobody is there to close the browser's print window, and touches beneath it are lost.
  window.print = () => {}
  let touchedAt = 0
  addEventListener('click', (event) => { touchedAt = event.timeStamp }, true)
  window.untilOrder = (isWanted) => new Promise((resolve) => {
    const order = document.querySelector('aside[aria-label=Order]')
    const look = () => {
      if (!isWanted(order.innerText)) return
      observer.disconnect()
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => resolve(performance.now() - touchedAt)
        port2.postMessage(0)
      })
    }
    const observer = new MutationObserver(look)
    observer.observe(order, { childList: true, subtree: true, characterData: true })
  })
`

/**
 * Sells one after the other, from within the page: five hundred sales that the runner clicks together take it ten minutes on a
 * busy machine.
 */
const SELLER = `
  const PATIENCE_MS = 30000
  const press = async (area, isWanted, name) => {
    const since = performance.now()
    for (;;) {
      const button = [...document.querySelectorAll(area + ' button')].find((each) => !each.disabled && isWanted(each))
      if (button) return button.click()
      if (performance.now() - since > PATIENCE_MS) throw new Error('The till never offered ' + name)
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  }
  const named = (name) => [(button) => button.textContent.includes(name), name]
  window.sell = async (product, sales) => {
    for (let sale = 0; sale < sales; sale++) {
      await press('section[aria-label=Products]', ({ title }) => title === product, product)
      await press('aside[aria-label=Order]', ...named('Cash'))
      await press('[role=dialog]', ...named('Cash'))
      await press('[role=dialog]', ...named('Exact'))
      await press('[role=dialog]', ...named('Complete Sale'))
      while (document.querySelector('[role=dialog]')) await new Promise((resolve) => setTimeout(resolve, 5))
    }
  }
`

export async function openShift(backend: Backend, { branchId, terminalId, people }: Tenant): Promise<void> {
  await backend.context.db.query(
    `insert into cash_register_sessions (branch_id, terminal_id, user_id, opening_balance, status)
     values ($1, $2, $3, 500, 'open')`,
    [branchId, terminalId, people.cashier.id],
  )
  // Else the till begins with a texted code.
  await backend.context.db.query(
    `update profiles set phone = '+27820000001', phone_mfa_verified_at = now() where id = $1`,
    [people.cashier.id],
  )
}

/** A device that has been this terminal's for a while; its cashier isn't locked out after each sale. */
export async function setUpDevice(page: Page, backend: Backend, tenant: Tenant): Promise<void> {
  const { terminalId, branchId, customerId, deviceId } = await trustDevice(backend, tenant)
  await page.goto(`${backend.url}/terminal-login`)
  const stored = {
    terminal_session: { terminal_id: terminalId, branch_id: branchId, customer_id: customerId, kind: 'pos' },
    terminal_device_trust: { v: 2, deviceId, terminalId, branchId, customerId },
    terminal_settings_v2: { lockMode: 'never' },
    tillora_cookie_consent: 'essential',
  }
  await page.evaluate((records) => {
    for (const [key, value] of Object.entries(records)) localStorage.setItem(key, JSON.stringify(value))
  }, stored)
}

const tiles = (page: Page) => page.locator('section[aria-label=Products] button[title]:has-text("incl.")')

export async function signIn(page: Page, { people }: Tenant): Promise<void> {
  await page.getByPlaceholder('Waiter code').waitFor()
  await page.keyboard.type(people.cashier.waiterCode!)
  await page.keyboard.press('Enter')
  await tiles(page).first().waitFor()
}

/** The first that goes into the order without a question. */
async function findPlainTile(page: Page) {
  for (let at = 0; ; at++) {
    await tiles(page).nth(at).click()
    await page.waitForTimeout(500)
    const dialog = page.getByRole('dialog')
    if ((await dialog.count()) === 0) return tiles(page).nth(at)
    await dialog.getByRole('button', { name: 'Close' }).first().click()
    await dialog.waitFor({ state: 'hidden' })
  }
}

async function timeTaps(page: Page, tile: ReturnType<typeof tiles>, floor: Floor): Promise<number[]> {
  const times: number[] = []
  for (let tap = 0; tap < TAPS; tap++) {
    const shown = page.evaluate('untilOrder(() => true)')
    await tile.click()
    times.push((await shown) as number)
    await floor.take()
  }
  return times.sort((one, other) => one - other)
}

async function pay(page: Page): Promise<void> {
  await page.locator('aside[aria-label=Order]').getByRole('button', { name: 'Cash' }).click()
  const payment = page.getByRole('dialog')
  await payment.getByRole('button', { name: 'Cash' }).click()
  await payment.getByRole('button', { name: 'Exact' }).click()
  await payment.getByRole('button', { name: 'Complete Sale' }).click()
  await payment.waitFor({ state: 'hidden' })
}

const slowDown = (client: CDPSession, rate = SLOWDOWN) =>
  client.send('Emulation.setCPUThrottlingRate', { rate })

/** Compiled code, of which the browser makes more the longer a till sells, and what the browser keeps for itself. */
const NOT_THE_TILLS = ['code', 'native']

/** What lives in the page after the garbage has gone. */
async function heldMb(client: CDPSession): Promise<number> {
  // The browser keeps the last thousand messages for whoever opens its console: this till has no printer, and says so.
  await client.send('Runtime.discardConsoleEntries')
  await client.send('HeapProfiler.collectGarbage')
  const chunks: string[] = []
  const keep = ({ chunk }: { chunk: string }) => chunks.push(chunk)
  client.on('HeapProfiler.addHeapSnapshotChunk', keep)
  await client.send('HeapProfiler.takeHeapSnapshot')
  client.off('HeapProfiler.addHeapSnapshotChunk', keep)
  const { snapshot, nodes } = JSON.parse(chunks.join(''))
  const { node_fields: fields, node_types: types } = snapshot.meta
  const [typeAt, sizeAt] = [fields.indexOf('type'), fields.indexOf('self_size')]
  let bytes = 0
  for (let node = 0; node < nodes.length; node += fields.length) {
    if (!NOT_THE_TILLS.includes(types[typeAt][nodes[node + typeAt]])) bytes += nodes[node + sizeAt]
  }
  return bytes / 1e6
}

async function growthOfSales(page: Page, client: CDPSession, product: string): Promise<number> {
  const heldAfter = async (sales: number) => {
    await page.evaluate(`sell(${JSON.stringify(product)}, ${sales})`)
    await page.waitForTimeout(FRAMES_GONE_MS)
    return heldMb(client)
  }
  const before = await heldAfter(FIRST_SALES)
  return (await heldAfter(SALES - FIRST_SALES)) - before
}

/** The whole till in a production build, with 10,000 products and nobody signed in to the back office. */
export async function measureTillScreen(): Promise<Figure[]> {
  await buildApplication(() => {})
  const backend = await startTestBackend({ site: () => builtApplication() })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const tenant = await newTenant(backend)
    await fillShelves(backend, tenant)
    await openShift(backend, tenant)
    const device = await browser.newContext({ viewport: { width: 1366, height: 768 } })
    const page = await device.newPage()
    await page.addInitScript({ content: TIMER + SELLER })
    await setUpDevice(page, backend, tenant)
    // Or the list of 10,000 pictures still to fetch would count as held at first, and hide what sales leave behind.
    await page.evaluate((key) => sessionStorage.setItem(key, '1'), `pos.imgWarmed.${tenant.branchId}`)
    await page.goto(`${backend.url}/pos`)
    await signIn(page, tenant)
    const tile = await findPlainTile(page)
    const client = await device.newCDPSession(page)
    await slowDown(client)

    const line = await countElements(page.locator('aside[aria-label=Order] li').first())
    const floor = await openFloor(page, SLOWDOWN, { removed: line, added: line })
    const taps = await timeTaps(page, tile, floor)
    await pay(page)
    await slowDown(client, 1)
    const growthMb = await growthOfSales(page, client, (await tile.getAttribute('title'))!)

    const what = 'from a tap to the line on the screen'
    return [
      {
        what: `${what}, median`,
        value: middle(taps),
        unit: 'ms',
        floor: middle(await floor.times()),
        aim: 2,
      },
      { what: `${what}, 95 of 100`, value: taps[Math.ceil(TAPS * 0.95) - 1]!, unit: 'ms' },
      {
        what: `memory that sales ${FIRST_SALES} to ${SALES} have taken`,
        value: growthMb,
        unit: 'MB',
        aim: MOST_HELD_MB,
      },
    ]
  } finally {
    await browser.close()
    await backend.close()
  }
}
