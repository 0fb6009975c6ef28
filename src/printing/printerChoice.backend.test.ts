/*
 * Checks the till's choice of printer against a started test backend and a fake QZ Tray that has
 * two printers, Old and New. Each test begins with a new device, a newly signed-in till and a new
 * tray, which beforeEach puts behind the mocked service. The tests follow a choice made without a
 * line until it is a row in the database, then check which printers the till reaches, what happens
 * to slips for a name that the tray lacks, and which kitchen printer comes first.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { type Backend, startTestBackend, type Tenant } from '../../backend/testing'
import { getActivePrinter, setActivePrinter } from './activePrinter'
import type { BranchPrinter } from './branchPrinters'
import { chooseKitchenPrinter } from './kitchen/groupItemsByPrinter'
import { refreshBranchPrinters } from './kitchen/terminalProxyPrinters'
import { choosePrinter, sendPrinterChoices } from './printerChoice'
import { reachesPrinter } from './reachesPrinter'
import { followReceiptPrinter } from './receiptPrinter'
import { RECEIPT } from './receipts/printReceipt'
import { FakeQzTray } from './testing/fakeQzTray'
import { testPrinter } from './testPrinter'
import { sendToPrinter } from './transports/sendToPrinter'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
const qz = vi.hoisted(() => ({ qzTrayService: null as unknown }))
vi.mock('./qz/qzTrayService', async (original) => ({
  ...(await original<object>()),
  // A getter, because the service is replaced before each test; a plain value would stay the null
  // from loading.
  get qzTrayService() {
    return qz.qzTrayService
  },
}))

let backend: Backend
let tenant: Tenant
let line: { onLine: boolean }
let tray: FakeQzTray

beforeAll(async () => {
  backend = await startTestBackend()
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterAll(() => backend.close())
beforeEach(async () => {
  line = newDevice()
  tenant = await signedInTill(backend)
  tray = Object.assign(new FakeQzTray(), { installed: ['Old', 'New'] })
  const { unsignedQzService } = await import('./testing/unsignedQz')
  qz.qzTrayService = unsignedQzService(tray)
})

const rows = async (text: string, params: unknown[] = [tenant.branchId]) =>
  (await backend.context.db.query<BranchPrinter>(text, params)).rows

it('prints on what was chosen without a line, also after a restart, and makes one row of it', async () => {
  await rows(
    `insert into branch_printers (branch_id, name, printer_type, connection_type, qz_printer_name, receipt_copies)
     values ($1, 'Old', 'thermal_slip', 'qz', 'Old', 2) returning *`,
  )
  await refreshBranchPrinters(tenant.branchId)
  const start = () => followReceiptPrinter({ branchId: tenant.branchId, terminalId: tenant.terminalId })
  let stop = start()
  expect(getActivePrinter()?.qzPrinterName).toBe('Old')

  const { till } = await import('@/testing/tillClient')
  const { client } = till
  // The failing client and onLine below play the lost line together; the working client is kept
  // above to be put back afterwards.
  till.client = { functions: { invoke: async () => ({ error: new Error('Failed to fetch') }) }, auth: {} }
  line.onLine = false
  const chosen = { name: 'New', connection_type: 'qz', qz_printer_name: 'New' } as const
  // Saving fails and the problem is reported, yet the choice has to hold on this till at once.
  expect(await choosePrinter('thermal_slip', chosen)).toMatchObject({ problem: expect.any(Error) })
  // The 2 copies come from the Old row, for the choice itself names no number.
  const active = { qzPrinterName: 'New', receiptCopies: 2 }
  expect(getActivePrinter()).toMatchObject(active)
  stop()

  till.client = client
  line.onLine = true
  stop = start()
  // The branch's list doesn't know of it yet.
  await refreshBranchPrinters(tenant.branchId)
  expect(getActivePrinter()).toMatchObject(active)
  // The first call sends the waiting choice, and the second has to find nothing left to send.
  expect(await sendPrinterChoices()).toEqual({ synced: 1, failed: 0 })
  expect(await sendPrinterChoices()).toEqual({ synced: 0, failed: 0 })
  await refreshBranchPrinters(tenant.branchId)
  expect(getActivePrinter()).toMatchObject(active)
  // Leaves out the branch's Old row, which was inserted without a terminal, so only the till's own
  // choice may show up.
  const own = 'select name from branch_printers where branch_id = $1 and assigned_terminal_id is not null'
  expect(await rows(own)).toEqual([{ name: 'New' }])
  stop()
})

/**
 * A function, since the tenant exists only once beforeEach has run. By default the row belongs to
 * no terminal and names a printer that the tray has.
 */
const printer = (more: Partial<BranchPrinter>) =>
  ({
    name: 'Kitchen',
    printer_type: 'kitchen',
    branch_id: tenant.branchId,
    connection_type: 'qz',
    qz_printer_name: 'Old',
    assigned_terminal_id: null,
    assigned_station_id: null,
    ip_address: null,
    port: null,
    receipt_copies: 1,
    ...more,
  }) as BranchPrinter

describe('a printer', () => {
  it.each([
    ['that is installed here', {}, true],
    ['that is installed elsewhere', { qz_printer_name: 'Bar' }, false],
    ['on the cable of another till', { assigned_terminal_id: 'other' }, false],
    ['of this till, although it is unplugged', { qz_printer_name: 'Bar', assigned_terminal_id: 'own' }, true],
    [
      'on the network, whoever chose it',
      {
        connection_type: 'network',
        qz_printer_name: null,
        ip_address: '10.0.0.9',
        assigned_terminal_id: 'other',
      },
      true,
    ],
    ['of another branch', { branch_id: 'elsewhere' }, false],
  ])('%s is reached or not', async (_, more, isReached) => {
    // The table is built before any tenant exists, so the terminal's real id can only be put in
    // here.
    const owner = 'assigned_terminal_id' in more && more.assigned_terminal_id === 'own'
    const row = printer({ ...more, ...(owner && { assigned_terminal_id: tenant.terminalId }) })
    expect(await reachesPrinter(row)).toBe(isReached)
    // Without the terminal's session even a row that was reached a moment ago has to be refused.
    localStorage.removeItem('terminal_session')
    expect(await reachesPrinter(row)).toBe(false)
  })

  it('that QZ Tray doesn’t know takes no slip, for it would be lost', async () => {
    for (const printer_type of ['kitchen', 'thermal_slip']) {
      const row = printer({ printer_type, assigned_terminal_id: tenant.terminalId })
      expect(await testPrinter(row)).toEqual({ printed: true, byOther: false })
      const unknown = { ...row, qz_printer_name: 'Front counter' }
      expect(await testPrinter(unknown)).toMatchObject({ problem: expect.stringContaining('cannot find') })
    }
    // A receipt has no time to ask, and goes by what was found when the till began.
    setActivePrinter({ connectionType: 'usb', qzPrinterName: 'Front counter' })
    const receipt = { commands: 'x', jobName: 'Receipt' }
    await expect(sendToPrinter(getActivePrinter(), receipt, RECEIPT)).rejects.toThrow('cannot find')
    // The two jobs are the ones with the known name, one for each printer type; the slips for
    // Front counter must not have got as far as the tray.
    expect([tray.jobs.length, tray.lost]).toEqual([2, []])
  })
})

it('sends to the kitchen printer of this till before one for all, and to another till’s last', () => {
  const other = printer({ name: 'A', assigned_terminal_id: 'other' })
  const shared = printer({ name: 'B' })
  const own = printer({ name: 'C', assigned_terminal_id: 'own' })
  const choose = (...printers: BranchPrinter[]) => chooseKitchenPrinter(printers, 'own')?.name
  // The expected printer comes last in each list, so simply taking the first would fail the first
  // two cases.
  expect([choose(other, shared, own), choose(other, shared), choose(other)]).toEqual(['C', 'B', 'A'])
})
