import { type Browser, chromium } from '@playwright/test'
import { type Backend, newTenant, startTestBackend, type Tenant, trustDevice } from '../backend/testing'
import { bundleForPage } from '../e2e/support/bundle'
import { findBrowser } from '../scripts/browser'
import type { PrintQueue } from '../src/printing/queue/printQueue'
import { type LoopbackPrinter, startLoopbackPrinter } from '../src/printing/testing/loopbackPrinter'
import type { Figure } from './run'

declare const queue: { printQueue: PrintQueue }

const JOBS = 200
const SINGLE_SLIPS = 10
/** Without a single slip more: a busy machine takes longer for all of them. */
const LIMIT_MS = 60_000

interface Shop {
  backend: Backend
  tenant: Tenant
  browser: Browser
  script: string
}

async function addPrinter({ backend, tenant }: Shop, name: string, { address }: LoopbackPrinter) {
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into branch_printers (branch_id, name, printer_type, connection_type, ip_address, status)
     values ($1, $2, 'kitchen', 'network', $3, 'online') returning id`,
    [tenant.branchId, name, address],
  )
  return rows[0]!.id
}

/** A browser of its own, and a terminal on which nobody is signed in. */
async function openTill({ backend, tenant, browser, script }: Shop) {
  const { terminalId: terminal_id, branchId, customerId, deviceId } = await trustDevice(backend, tenant)
  const context = await browser.newContext()
  const page = await context.newPage()
  await page.addInitScript(
    ([session, trust]) => {
      localStorage.setItem('terminal_session', session!)
      localStorage.setItem('terminal_device_trust', trust!)
    },
    [
      JSON.stringify({ terminal_id, branch_id: branchId, customer_id: customerId }),
      JSON.stringify({ deviceId, branchId }),
    ],
  )
  // A real answer of this machine: browsers keep pages of unknown origin away from its printers.
  await page.goto(`${backend.url}/auth/v1/health`)
  // Messages bring a style sheet along, which needs a page to stand in.
  await page.addScriptTag({ content: script })
  return page
}

async function countOpenJobs({ backend, tenant }: Shop): Promise<number> {
  const { rows } = await backend.context.db.query<{ count: number }>(
    `select count(*)::int as count from print_jobs where branch_id = $1 and status <> 'printed'`,
    [tenant.branchId],
  )
  return rows[0]!.count
}

/** Two tills send 100 slips each to a printer that has died. Its neighbour has to print them all, and each once. */
export async function measurePrintQueue(): Promise<Figure[]> {
  const backend = await startTestBackend()
  const browser = await chromium.launch({ executablePath: findBrowser() })
  const [dead, neighbour] = [await startLoopbackPrinter(), await startLoopbackPrinter()]
  dead.state = 'out of paper'
  try {
    const script = await bundleForPage('printing/queue/printQueue.ts', 'queue', {
      VITE_BACKEND_URL: backend.url,
      VITE_BACKEND_ANON_KEY: backend.anonKey,
    })
    const shop = { backend, browser, script, tenant: await newTenant(backend) }
    const printerId = await addPrinter(shop, 'Kitchen 1', dead)
    const tills = [await openTill(shop), await openTill(shop)]
    const neighbourId = await addPrinter(shop, 'Kitchen 2', neighbour)

    const singles: number[] = []
    for (let at = 0; at < SINGLE_SLIPS; at++) {
      singles.push(await tills[0]!.evaluate(print, [shop.tenant.branchId, neighbourId, at, 1] as const))
      while ((await countOpenJobs(shop)) > 0) await new Promise((resolve) => setTimeout(resolve, 10))
    }
    const oneMs = singles.toSorted((one, other) => one - other)[SINGLE_SLIPS / 2]!
    const start = performance.now()
    await Promise.all(
      tills.map((till, at) =>
        till.evaluate(print, [shop.tenant.branchId, printerId, at * 1000, JOBS / tills.length] as const),
      ),
    )
    let waiting = JOBS
    let movedAt = start
    while (waiting > 0) {
      const now = await countOpenJobs(shop)
      if (now < waiting) movedAt = performance.now()
      else if (performance.now() - movedAt > LIMIT_MS) throw new Error(`${now} slips are still waiting`)
      waiting = now
      await new Promise((resolve) => setTimeout(resolve, 50))
    }
    const allMs = performance.now() - start
    const slips = neighbour.prints.slice(SINGLE_SLIPS).map((slip) => /slip \d+/.exec(slip)?.[0])
    const distinct = new Set(slips).size
    return [
      { what: 'one slip through the queue, to the printer’s answer', value: oneMs, unit: 'ms', aim: 200 },
      {
        what: `${JOBS} slips for a dead printer, until its neighbour has printed all`,
        value: allMs,
        unit: 'ms',
      },
      { what: 'slips lost', value: JOBS - distinct, unit: '', aim: 0 },
      { what: 'slips printed twice', value: slips.length - distinct, unit: '', aim: 0 },
    ]
  } finally {
    await browser.close()
    await backend.close()
    await Promise.all([dead.close(), neighbour.close()])
  }
}

/** Runs on the till's page. */
async function print([branchId, printerId, first, count]: readonly [string, string, number, number]) {
  const start = performance.now()
  for (let at = first; at < first + count; at++) {
    const payload = `slip ${at}\n`
    await queue.printQueue.enqueue({ branchId, printerId, jobType: 'kitchen_order', payload })
  }
  return performance.now() - start
}
