/*
 * Sends orders through routeKitchenTicket against a real test backend and loopback printers, and
 * judges the outcome by the text on their paper, the counts and the errors. The setup before each
 * test gives it a device and a tenant of its own. Tests then write stations and printers straight
 * into the database. A test that goes offline first calls refreshBranchPrinters, because the local
 * way of printing knows only the printers that were cached before.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { setBranchUsesKds } from '@/device/kitchen/kdsUsage'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { setActivePrinter } from '../activePrinter'
import { slipText } from '../paper/printedSlip'
import { readWaitingJobs } from '../queue/waitingJobs'
import { type LoopbackPrinter, startLoopbackPrinter } from '../testing/loopbackPrinter'
import { routeKitchenTicket } from './routeKitchenTicket'
import { refreshBranchPrinters } from './terminalProxyPrinters'

// Vitest lifts this above the imports, so the router and all that it loads get the till's test
// client too.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let tenant: Tenant
let line: { onLine: boolean }
/**
 * Filled by newPrinterDevice and emptied after each test.
 */
const devices: LoopbackPrinter[] = []

beforeAll(async () => {
  backend = await startTestBackend()
  vi.stubGlobal('WebSocket', WebSocket)
  // Many of these tests make printers fail on purpose, and their warnings would bury the test's
  // own output.
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterAll(() => backend.close())
beforeEach(async () => {
  line = newDevice()
  tenant = await signedInTill(backend)
})
afterEach(async () => {
  // Without this the next test could fall back to a receipt printer that is closed by then.
  setActivePrinter(null)
  await Promise.all(devices.splice(0).map((device) => device.close()))
})

async function newPrinterDevice(): Promise<LoopbackPrinter> {
  const device = await startLoopbackPrinter()
  devices.push(device)
  return device
}

async function newStation(name: string): Promise<string> {
  const { rows } = await backend.context.db.query<{ id: string }>(
    'insert into kitchen_stations (branch_id, name) values ($1, $2) returning id',
    [tenant.branchId, name],
  )
  return rows[0]!.id
}

/**
 * Without a station the printer becomes the one that takes what no other does, as Pass does below.
 */
async function newPrinter(name: string, type: string, stationId: string | null = null) {
  const device = await newPrinterDevice()
  await backend.context.db.query(
    `insert into branch_printers (branch_id, name, printer_type, assigned_station_id, connection_type, ip_address)
     values ($1, $2, $3, $4, 'network', $5)`,
    [tenant.branchId, name, type, stationId, device.address],
  )
  return device
}

/**
 * Slips show the last segment of the number only, here 0042.
 */
const order = () => ({ branchId: tenant.branchId, saleId: 'sale', orderNumber: 'TKW-001-0042' })
const dish = (productName: string, kitchenStationId: string | null = null) => ({
  productName,
  kitchenStationId,
})
const paper = ({ prints }: LoopbackPrinter) => prints.map((print) => slipText(print, 32)).join('\n')

it('prints each line where it is made, in the design of the company', async () => {
  const [grill, pastry] = [await newStation('Grill'), await newStation('Pastry')]
  const grillPrinter = await newPrinter('Grill', 'kitchen', grill)
  const pass = await newPrinter('Pass', 'kitchen')
  const blocks = [{ type: 'field', field: 'orderNumberDisplay', label: 'Bestelling' }, { type: 'items' }]
  await backend.context.db.query(
    `insert into print_document_templates (customer_id, doc_type, blocks) values ($1, 'kitchen', $2)`,
    [tenant.id, JSON.stringify(blocks)],
  )
  // Cake's station has no printer and Soup has no station, so both go to Pass. Three lines make
  // two slips, hence the two printed.
  const items = [dish('Steak', grill), dish('Cake', pastry), dish('Soup')]
  // The backend's first answer takes longer than a slip waits, on a busy machine.
  await refreshBranchPrinters(tenant.branchId)
  // The design above has no block for the collection, so label and time are put right under the
  // order's number.
  const fetched = { ...order(), collectionLabel: 'COLLECTION', collectionTime: '18:30' }
  expect(await routeKitchenTicket(items, fetched)).toMatchObject({ printed: 2, errors: [] })
  expect(paper(grillPrinter)).toMatch(/^Bestelling 0042\n +COLLECTION\n +18:30\n 1 x Steak\n\n/)
  expect(paper(pass)).toMatch(/ 1 x Cake\n\n 1 x Soup\n/)

  // The terminal knows them from now on.
  line.onLine = false
  grillPrinter.state = 'hangs up'
  const receipts = await newPrinterDevice()
  setActivePrinter({ connectionType: 'network', ipAddress: receipts.address })
  // Pass prints its slip, and what the grill didn't confirm comes out at the receipt printer:
  // again two printed, but with one error for Grill.
  const result = await routeKitchenTicket(items, order())
  expect(result).toMatchObject({ printed: 2, errors: [expect.stringMatching(/^Grill: .*closed/)] })
  // The grill's printer had the order when it hung up.
  expect(paper(receipts)).toMatch(/POSSIBLE COPY[\s\S]*OFFLINE KITCHEN[\s\S]*1 x STEAK/)
  // Only the lines of the failed slip move to the receipt printer; Soup already lies at Pass.
  expect(paper(receipts)).not.toContain('SOUP')
})

// Unforced, the slip goes by the backend's list of printers; forced, by the cached one. Either way
// the queue takes over what the printer refused, and that counts as printed.
it.each([false, true])(
  'leaves to the print queue what a printer refuses (by itself: %s)',
  async (forceLocal) => {
    const pass = await newPrinter('Pass', 'kitchen')
    await refreshBranchPrinters(tenant.branchId)
    pass.state = 'out of paper'
    const results = await Promise.all(
      ['Soup', 'Stew'].map((name) =>
        routeKitchenTicket([dish(name)], { ...order(), mayBeCopy: name === 'Stew' }, { forceLocal }),
      ),
    )
    expect(results).toMatchObject([
      { printed: 1, errors: [] },
      { printed: 1, errors: [] },
    ])
    pass.state = 'ready'
    await vi.waitFor(() => expect(pass.prints).toHaveLength(2), 10_000)
    // Only Stew was sent as a possible copy. A printer without paper has printed nothing, so its
    // refusal adds no mark to Soup.
    expect(paper(pass).match(/POSSIBLE COPY/g)).toHaveLength(1)
  },
)

it('leaves no slip waiting for whoever sends the order again', async () => {
  const pass = await newPrinter('Pass', 'kitchen')
  await refreshBranchPrinters(tenant.branchId)
  pass.state = 'out of paper'
  line.onLine = false
  // No receipt printer is set, so nothing can stand in for Pass, and the error is all that comes
  // back.
  const result = await routeKitchenTicket([dish('Soup')], order(), { forceLocal: true, mayWait: false })
  expect(result).toMatchObject({ printed: 0, errors: [expect.stringMatching(/^Pass: /)] })
  expect(await readWaitingJobs()).toEqual([])
})

it('says so when there is no printer, and prints nothing of a past day', async () => {
  const none = 'No cached kitchen printer or terminal thermal printer available offline'
  expect(await routeKitchenTicket([dish('Soup')], order())).toMatchObject({
    printed: 0,
    skipped: 1,
    errors: [none],
  })
  const pass = await newPrinter('Pass', 'kitchen')
  // A session that is still running puts the till into the entry of a past day, which ends the
  // routing before any printer is looked up.
  const expires_at_iso = new Date(Date.now() + 60_000).toISOString()
  localStorage.setItem('tillora.hdc.session.v1', JSON.stringify({ expires_at_iso }))
  expect(await routeKitchenTicket([dish('Soup')], order())).toMatchObject({
    printed: 0,
    skipped: 1,
    errors: [],
  })
  expect(pass.prints).toEqual([])
})

it('reaches a kitchen that has printers and no screen, and prints nothing where there is neither', async () => {
  setBranchUsesKds(tenant.branchId, false)
  const receipts = await newPrinterDevice()
  setActivePrinter({ connectionType: 'network', ipAddress: receipts.address })
  // With neither a screen nor a cached printer the order ends quietly, even though a receipt
  // printer is ready.
  expect(await routeKitchenTicket([dish('Chops')], order())).toMatchObject({ printed: 0, errors: [] })
  const pass = await newPrinter('Pass', 'kitchen')
  await refreshBranchPrinters(tenant.branchId)
  expect(await routeKitchenTicket([dish('Soup')], order())).toMatchObject({ printed: 1, errors: [] })
  expect([receipts.prints, paper(pass)]).toEqual([[], expect.stringContaining('SOUP')])

  await backend.context.db.query('update branch_printers set is_active = false where branch_id = $1', [
    tenant.branchId,
  ])
  // The cache still lists Pass when this order starts, which gets it beyond the check for kitchens
  // without printers. The lookup then finds none, empties the cache, and the receipt printer takes
  // the slip.
  await routeKitchenTicket([dish('Stew')], order())
  expect([paper(receipts), pass.prints.length]).toEqual([expect.stringContaining('STEW'), 1])
})
