/*
 * Runs the saving and removal of printers, and the list of print jobs, against a test backend
 * instead of stubs. The code under test gets a client signed in as the branch manager, while the
 * tests set up and inspect rows by direct SQL where that is simpler. All tests share one tenant
 * and its rows, so what one leaves behind is still there for the next.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import type { BranchPrinter } from '../branchPrinters'
import { clearPrintJobs, readJobsForPeople } from '../queue/printJobs'
import { printerSchema, savePrinter } from './printerRecord'
import { printersInPlaceOf, readWaitingSlips, removePrinter } from './printerRemoval'

/**
 * Hoisted because vi.mock is moved above the imports and its factory needs this object. The client
 * stays null until beforeAll fills it in.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown as Client }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Tenant
// Each step needs the one before: the tenant is made in the backend, and the client signs in as
// one of its people.
beforeAll(async () => {
  backend = await startTestBackend()
  shop = await newTenant(backend)
  core.backendClient = await clientFor(backend, shop.people.branch_manager)
})
afterAll(() => backend.close())

const rows = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Inserts through the client and returns the whole row, including what the database filled in. The
 * given columns win over the defaults of a USB kitchen printer.
 */
async function addPrinter(columns: Partial<BranchPrinter> = {}): Promise<BranchPrinter> {
  const printer = { name: 'Kitchen', printer_type: 'kitchen', connection_type: 'usb', ...columns }
  const { data } = await core.backendClient
    .from('branch_printers')
    .insert({ branch_id: shop.branchId, ...printer })
    .select()
    .single()
    .throwOnError()
  return data
}

const TARGET = { connection_type: 'usb', qz_printer_name: 'usb:1208:514', usb_vendor_id: '1208' }
/**
 * Uses "network" where the form offers "network_ip", and a port other than the default 9100, so a
 * reset by mistake would show.
 */
const NETWORK = { connection_type: 'network', ip_address: '10.0.0.5', port: 8008 }

// Each row holds a title, the columns stored at first, the changes made in the form, and the
// columns expected afterwards.
it.each([
  ['a new name leaves the target of an Android terminal alone', TARGET, { name: 'Grill' }, TARGET],
  ['a new name leaves a printer of the network where it is', NETWORK, { name: 'Grill' }, NETWORK],
  [
    'another connection forgets the way there was, whatever was typed for it',
    NETWORK,
    { connection_type: 'usb', ip_address: '10.0.0.6' },
    { ip_address: null, port: 9100, qz_printer_name: null },
  ],
  [
    'a field that is not shown any more does not count',
    TARGET,
    { ip_address: '10.0.0.6' },
    { ...TARGET, ip_address: null },
  ],
  [
    'a printer of the network has the usual port',
    TARGET,
    { connection_type: 'network_ip', ip_address: '10.0.0.6', port: null },
    { ip_address: '10.0.0.6', port: 9100, qz_printer_name: null, usb_vendor_id: null },
  ],
  ['only receipts have copies', { receipt_copies: 2 }, { receipt_copies: 3 }, { receipt_copies: 1 }],
  [
    'a receipt has the copies that were typed',
    { printer_type: 'slip' },
    { receipt_copies: 2 },
    { receipt_copies: 2 },
  ],
])('%s', async (_, stored: Partial<BranchPrinter>, changes, expected) => {
  const printer = await addPrinter(stored)
  // The cast is needed as a whole database row stands in for the form's values, with nulls and
  // columns that the form doesn't have.
  const values = { ...printer, ...changes } as never
  // What the changed columns held before the edit, as the form would have seen them.
  const seen = Object.fromEntries(
    Object.keys(changes).map((column) => [column, printer[column as keyof BranchPrinter]]),
  )
  await savePrinter(shop.branchId)({ id: printer.id, isNew: false, values, changes, seen })
  const [saved] = await rows('select * from branch_printers where id = $1', [printer.id])
  // Compares only the columns named in the expectation; the others may hold anything.
  expect(saved).toMatchObject(expected)
})

it('asks for the address of a network printer, under either of its names', () => {
  const printer = {
    ...{
      name: 'Grill',
      printer_type: 'kitchen',
      model: '',
      ip_address: ' ',
      port: null,
      qz_printer_name: '',
    },
    ...{ assigned_station_id: '', assigned_terminal_id: '', receipt_copies: null, is_active: true },
  }
  // Gives the paths of the failed checks, or undefined when the values pass, as they do for USB
  // without an address.
  const faultsOf = (connection_type: string) =>
    printerSchema.safeParse({ ...printer, connection_type }).error?.issues.map(({ path }) => path.join())
  expect(['network', 'network_ip', 'usb'].map(faultsOf)).toEqual([['ip_address'], ['ip_address'], undefined])
})

it('moves what waits on a printer that is removed, and keeps the printer while it prints', async () => {
  const [gone, label, spare] = await Promise.all([
    addPrinter({ name: 'Old' }),
    addPrinter({ name: 'Labels', printer_type: 'label' }),
    addPrinter({ name: 'Spare' }),
  ])
  const receipts = await addPrinter({ name: 'Receipts', printer_type: 'thermal_slip' })
  // Leaves the status to the database's default, which readWaitingSlips must count as waiting for
  // the next expectation to hold.
  const slip = `insert into print_jobs (branch_id, printer_id, job_type, order_number, claimed_until)
    values ($1, $2, $3, $4, $5)`
  await rows(slip, [shop.branchId, gone.id, 'kitchen_order', 'A-1', null])
  await rows(slip, [shop.branchId, gone.id, 'test', null, null])
  // Claimed for another minute, which makes this the slip that is being printed.
  await rows(slip, [shop.branchId, gone.id, 'kitchen_order', 'A-2', new Date(Date.now() + 60_000)])
  // The test job is waiting too, but is left out: nobody misses it when the printer goes.
  expect(await readWaitingSlips(gone)).toMatchObject([{ order_number: 'A-1' }, { order_number: 'A-2' }])
  // The label printer takes no slips and drops out. Receipts stands before Spare in the input, yet
  // Spare comes first because it is a kitchen printer like the one removed.
  expect(printersInPlaceOf(gone, [gone, label, receipts, spare])).toEqual([spare, receipts])

  const removal = { printer: gone, moveTo: spare.id }
  // The claimed slip still waits on the old printer after the move, so removePrinter throws before
  // it deletes the row.
  await expect(removePrinter(removal)).rejects.toThrow(/printing right now/)
  // Ends the claim at once instead of waiting out the minute. The same removal then goes through.
  await rows('update print_jobs set claimed_until = null where printer_id = $1', [gone.id])
  await removePrinter(removal)
  expect(
    await rows(
      `select order_number, status, printer_id from print_jobs where order_number like 'A-%' order by 1`,
    ),
  ).toMatchObject(
    ['A-1', 'A-2'].map((order_number) => ({ order_number, status: 'queued', printer_id: spare.id })),
  )
  // Without a target nothing is moved, and both slips turn up as failed.
  await removePrinter({ printer: spare, moveTo: null })
  expect(await readJobsForPeople(shop.branchId)).toMatchObject([
    { order_number: 'A-2', status: 'failed' },
    { order_number: 'A-1', status: 'failed' },
  ])
})

it('shows a slip that failed before the latest fifty, and keeps it when the queue is cleared', async () => {
  const { branchId } = shop
  // Clears what the earlier tests left, since the counts below cover the whole branch.
  await rows('delete from print_jobs where branch_id = $1', [branchId])
  // Job n is n minutes old, so the only failed one, 60, is also the oldest.
  await rows(
    `insert into print_jobs (branch_id, job_type, order_number, status, created_at)
     select $1, 'kitchen_order', n, case n when 60 then 'failed' else 'printed' end, now() - n * interval '1 minute'
     from generate_series(1, 60) n`,
    [branchId],
  )
  const orders = (await readJobsForPeople(branchId)).map(({ order_number }) => order_number)
  // The latest fifty are 1 to 50, and the failed 60 comes on top: 51. The printed jobs 51 to 59
  // are not listed.
  expect(orders).toHaveLength(51)
  expect(orders).toContain('60')
  await clearPrintJobs(branchId)
  expect(await readJobsForPeople(branchId)).toMatchObject([{ order_number: '60' }])
})
