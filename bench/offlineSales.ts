import { fileURLToPath } from 'node:url'
import { chromium } from '@playwright/test'
import { createServer } from 'vite'
import { type Backend, startTestBackend, trustDevice } from '../backend/testing'
import { randomFrom } from '../drills/random'
import { openShop, ringUp, type Shop } from '../drills/shop'
import { findBrowser } from '../scripts/browser'
import { type OfflineSaleRecord, readOfflineSale } from '../src/sale/offlineSale'
import { tableRows } from '../src/sale/testRows'
import type { Figure } from './run'

const ROOT = fileURLToPath(new URL('..', import.meta.url))
const SALES = 500

async function shopWithSales(backend: Backend): Promise<Shop> {
  const shop = await openShop(backend)
  const random = randomFrom(1)
  for (let count = 0; count < SALES; count++) ringUp(shop, random)
  return shop
}

// Texts: the runner's compiler would put helpers into functions that the page lacks.
const QUEUE = `async (records) => {
  const { queueOfflineSale } = await import('/src/terminal/queue/offlineQueue.ts')
  for (const record of records) await queueOfflineSale(record)
}`
const SEND = `async () => {
  const { drainAll } = await import('/src/terminal/queue/drainAll.ts')
  const start = performance.now()
  const { sales } = await drainAll()
  return { synced: sales.synced, ms: performance.now() - start }
}`

/** A till in a real browser, on which nobody is signed in, sends what it sold without a line. */
async function sendQueue(backend: Backend): Promise<number> {
  const shop = await shopWithSales(backend)
  const { terminalId, branchId, customerId, deviceId } = await trustDevice(backend, shop.tenant)
  process.env.VITE_BACKEND_URL = backend.url
  const server = await createServer({ root: ROOT, server: { port: 5476 }, logLevel: 'error' })
  await server.listen()
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const page = await browser.newPage()
    await page.goto(`${server.resolvedUrls!.local[0]}terminal-login`)
    await page.evaluate(
      ([session, trust]) => {
        localStorage.setItem('terminal_session', session!)
        localStorage.setItem('terminal_device_trust', trust!)
      },
      [
        { terminal_id: terminalId, branch_id: branchId, customer_id: customerId },
        { v: 2, deviceId, terminalId, branchId, customerId },
      ].map((record) => JSON.stringify(record)),
    )
    await page.evaluate(`(${QUEUE})(${JSON.stringify(shop.sold)})`)
    const { synced, ms } = (await page.evaluate(`(${SEND})()`)) as { synced: number; ms: number }
    if (synced !== SALES) throw new Error(`Only ${synced} of ${SALES} sales arrived`)
    return ms
  } finally {
    await browser.close()
    await server.close()
  }
}

/** The same rows by somebody who sits in the database: each table at once, and the sales completed at the end. */
async function writeDirectly(backend: Backend): Promise<number> {
  const { sold } = await shopWithSales(backend)
  const start = performance.now()
  await backend.context.db.transaction(async (sql) => {
    const insert = async (table: string, rows: object[]) => {
      const columns = [...new Set(rows.flatMap((row) => Object.keys(row)))]
      const { rows: written } = await sql.query<{ id: string }>(
        `insert into ${table} (${columns}) select ${columns} from jsonb_populate_recordset(null::${table}, $1)
         returning id`,
        [JSON.stringify(rows)],
      )
      return written.map(({ id }) => id)
    }
    const records = sold.map((record: OfflineSaleRecord) => readOfflineSale(record))
    const ids = await insert(
      'sales',
      records.map(({ sale }) => sale),
    )
    const rows = records.map((record, at) => tableRows(ids[at]!, record))
    for (const table of Object.keys(rows[0]!) as (keyof (typeof rows)[0])[]) {
      await insert(
        table,
        rows.flatMap((ofSale) => ofSale[table] as object[]),
      )
    }
    await sql.query(`update sales set order_status = 'completed' where id = any ($1)`, [ids])
  })
  return performance.now() - start
}

export async function measureOfflineSales(): Promise<Figure[]> {
  const backend = await startTestBackend()
  try {
    const directMs = await writeDirectly(backend)
    const sentMs = await sendQueue(backend)
    return [{ what: `sending ${SALES} queued sales`, value: sentMs, unit: 'ms', floor: directMs, aim: 5 }]
  } finally {
    await backend.close()
  }
}
