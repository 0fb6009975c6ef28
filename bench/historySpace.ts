/*
 * Fills a browser's own database with an invented sales history, then measures the space it takes
 * on disk and the time of one cash-up over it. A development server hands the application's
 * modules to an otherwise empty page, so the real storing and counting code runs, driven by the
 * two script texts. The order matters: the fill returns the branch that the count asks for, and
 * the size is read only once the disk has come to rest.
 */
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from '@playwright/test'
import { createServer } from 'vite'
import { findBrowser } from '../scripts/browser'
import type { Figure } from './run'

const ROOT = fileURLToPath(new URL('..', import.meta.url))

/** A branch that is full from breakfast to supper. */
const SALES_A_DAY = 600
/** Enough that what the database needs for itself no longer shows. */
const DAYS = 40

// A text: the runner's compiler would put helpers into a function that the page lacks.
const FILL = `async ({ days, salesADay }) => {
  const { storePulledSales } = await import('/src/device/history/storeSales.ts')
  const id = () => crypto.randomUUID()
  const some = (count) => Array.from({ length: count }, id)
  const [branch_id, terminals, staff, products] = [id(), some(3), some(8), some(400)]
  const pick = (list) => list[Math.floor(Math.random() * list.length)]
  const now = Date.now()
  for (let day = 0; day < days; day++) {
    const history = { sales: [], saleItems: [], paymentLegs: [] }
    for (let sale = 0; sale < salesADay; sale++) {
      const sale_id = id()
      const created_at = new Date(now - day * 86_400_000 - sale * 60_000).toISOString().replace('Z', '123+00:00')
      const total_amount = Math.round(Math.random() * 50_000) / 100
      const isSplit = sale % 20 === 0
      history.sales.push({
        id: sale_id, branch_id, terminal_id: pick(terminals), order_number: 'KD-270101-' + sale, invoice_number: null,
        total_amount, subtotal: total_amount / 1.15, tax_amount: total_amount / 7.67,
        payment_method: isSplit ? 'split' : pick(['cash', 'card']), payment_status: 'completed', created_at,
        updated_at: created_at, table_number: null, customer_name: null, user_id: pick(staff), waiter_id: pick(staff),
        discount_amount: 0, tip_amount: 0, loyalty_points_earned: 0, loyalty_points_redeemed: 0,
        loyalty_discount_amount: 0, client_sale_id: 'pos_' + (now - sale).toString(36) + '_' + sale_id.slice(0, 8),
        effective_trading_date: null, is_historical_capture: false,
      })
      for (let line = 0; line < 1 + (sale % 5); line++) {
        history.saleItems.push({
          id: id(), sale_id, product_id: pick(products), combo_id: null, product_name: null, quantity: 1 + (line % 2),
          unit_price: total_amount / 3, discount_amount: null, subtotal: total_amount / 3, total_price: total_amount / 3,
          is_historical: false, created_at,
        })
      }
      for (let part = 0; part < (isSplit ? 2 : 1); part++) {
        history.paymentLegs.push({
          id: id(), sale_id, payment_method: part ? 'card' : 'cash', amount: isSplit ? total_amount / 2 : total_amount,
        })
      }
    }
    await storePulledSales(history)
  }
  return branch_id
}`

/**
 * Sales lie a minute apart going back from now, so the newest day's 600 cover ten hours and the
 * day before begins 24 hours back. A window of twelve hours therefore holds exactly one day, with
 * two hours to spare for the time since the fill. More than about 720 sales a day would outgrow
 * it. Of nine sorted runs, index 4 is the median.
 */
const COUNT = `async ({ branchId, salesADay }) => {
  const { computeExpectedTendersForCashUpWindow } = await import('/src/terminal/cashup/expectedTenders.ts')
  const windowStartIso = new Date(Date.now() - 12 * 3_600_000).toISOString()
  const times = []
  for (let run = 0; run < 9; run++) {
    const started = performance.now()
    const { txCount } = await computeExpectedTendersForCashUpWindow(branchId, { windowStartIso })
    times.push(performance.now() - started)
    if (txCount !== salesADay) throw new Error('A day has ' + txCount + ' sales')
  }
  return times.sort((a, b) => a - b)[4]
}`

/**
 * Adds up the lengths of all files below a path, calling itself for each entry. A folder counts
 * nothing for itself, so an empty one gives 0.
 */
async function sizeOf(path: string): Promise<number> {
  const found = await stat(path)
  if (!found.isDirectory()) return found.size
  const sizes = await Promise.all((await readdir(path)).map((name) => sizeOf(join(path, name))))
  return sizes.reduce((sum, size) => sum + size, 0)
}

/** The browser tidies up behind what it has written, for some seconds. */
async function settledSize(path: string): Promise<number> {
  // Holds the run of equal sizes seen so far, one a second, and any change starts it anew.
  // Readings of 10, 12, 12, 12, 12, 12 give 12 after about six seconds. A size that never stayed
  // the same for five readings would keep the loop going.
  let sizes: number[] = []
  while (sizes.length < 5) {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    const size = await sizeOf(path)
    sizes = sizes[0] === size ? [...sizes, size] : [size]
  }
  return sizes[0]!
}

/**
 * The space that a year of a busy branch takes on each of its tills, and how long a till needs for the figures of a
 * cash-up with such a history behind it.
 */
export async function measureHistory(): Promise<Figure[]> {
  const profile = await mkdtemp(join(tmpdir(), 'history-space-'))
  // A development server rather than a build, because the scripts import source modules by their
  // paths under `/src`.
  const server = await createServer({
    root: ROOT,
    logLevel: 'error',
    server: { port: 5485, host: '127.0.0.1' },
  })
  await server.listen()
  try {
    // Only a browser with a profile of its own writes to the disk.
    const browser = await chromium.launchPersistentContext(profile, { executablePath: findBrowser() })
    const page = await browser.newPage()
    // Gives the scripts a page of the server's origin without starting the application, so that
    // nothing else writes to the database. Imports and IndexedDB both depend on that origin.
    await page.route('**/empty', (route) =>
      route.fulfill({ contentType: 'text/html', body: '<title>Till</title>' }),
    )
    await page.goto(`${server.resolvedUrls!.local[0]}empty`)
    // Pastes the arguments into the script's text as JSON, so they must be plain values.
    // `evaluate` waits for the promise of the async function and returns what it resolves to.
    const call = <Result>(script: string, given: object) =>
      page.evaluate<Result>(`(${script})(${JSON.stringify(given)})`)
    // Forty days of 600 sales make 24,000 sales. With one to five lines each, three on average,
    // that is 72,000 items, and since every twentieth sale is split, 25,200 payments.
    const branchId = await call<string>(FILL, { days: DAYS, salesADay: SALES_A_DAY })
    // Looks at this one folder of the profile, so caches and other browser files don't count.
    const bytes = await settledSize(join(profile, 'Default', 'IndexedDB'))
    const cashUpMs = await call<number>(COUNT, { branchId, salesADay: SALES_A_DAY })
    // Closed before the profile is removed below, as a running browser would still be writing to
    // it.
    await browser.close()
    // The measured days are scaled to a year: 40,000,000 bytes for 40 days would be a million a
    // day and so 365 MB.
    return [
      { what: 'a year of a busy branch on each till', value: ((bytes / DAYS) * 365) / 1e6, unit: 'MB' },
      { what: 'the figures for one cash-up', value: cashUpMs, unit: 'ms' },
    ]
  } finally {
    await server.close()
    await rm(profile, { recursive: true })
  }
}
