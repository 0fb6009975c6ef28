import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { insert as insertInto } from '../../../backend/schema/openSchema'
import { clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import {
  changeSerialUnitStatus,
  currentHolder,
  foundUnits,
  serialExceptions,
  serialUnit,
  unitTimeline,
} from './serialUnits'
import { receivedByFromNotes, unitReportHtml } from './unitReport'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

let tenant: Tenant
let productId: string
let clientId: string
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)
const newUnit = (row: Record<string, unknown>) =>
  insert('stock_units', { tenant_id: tenant.id, branch_id: tenant.branchId, product_id: productId, ...row })
const read = async (id: string) => (await serialUnit(id).queryFn())!

beforeAll(async () => {
  tenant = await newTenant(backend)
  productId = await insert('products', {
    customer_id: tenant.id,
    name: 'Inverter <1 kVA>',
    sku: 'INV',
    tracking_mode: 'serial',
  })
  clientId = await insert('fin_customers', { tenant_id: tenant.id, name: 'School' })
  core.backendClient = await clientFor(backend, tenant.people.cashier)
})

it('finds units by the very characters that were typed', async () => {
  for (const serial_number of ['AB-1', 'ab%2', 'c,d(3)"\\', 'x_4']) await newUnit({ serial_number })
  await newUnit({ serial_number: 'Z', unit_number: 'U-AB' })
  const found = async (text: string) =>
    (await foundUnits(tenant.id, text).queryFn()).map(({ serial_number }) => serial_number).sort()
  expect(await found('ab')).toEqual(['AB-1', 'Z', 'ab%2'])
  expect(await found('%')).toEqual(['ab%2'])
  expect(await found('_')).toEqual(['x_4'])
  expect(await found(',d(3)"\\')).toEqual(['c,d(3)"\\'])
})

it('sells a unit by hand to a client on record, and says who has it while he has it', async () => {
  const id = await newUnit({ serial_number: 'S1' })
  const unit = await read(id)
  await expect(changeSerialUnitStatus(unit, { status: 'sold', clientId: '', note: '' })).rejects.toThrow(
    'Pick the client who bought this unit',
  )
  await changeSerialUnitStatus(unit, { status: 'sold', clientId, note: ' ' })
  // Whoever still sees it on the shelf moves nothing.
  await expect(changeSerialUnitStatus(unit, { status: 'in_repair', clientId: '', note: '' })).rejects.toThrow(
    'This unit is sold by now',
  )
  const sold = await read(id)
  expect(sold).toMatchObject({ status: 'sold', client_id: clientId, sold_at: expect.any(String) })
  expect(await currentHolder(sold)).toBe('School')
  expect(await currentHolder({ ...sold, client_id: null })).toBe('Unknown')
  const patron = await insert('patrons', {
    customer_id: tenant.id,
    name: 'Thandi',
    phone_number: '0821234567',
  })
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  expect(await currentHolder({ ...sold, client_id: patron })).toBe('Thandi')
  core.backendClient = await clientFor(backend, tenant.people.cashier)

  await changeSerialUnitStatus(sold, { status: 'in_stock', clientId: '', note: 'Received by: Sipho; back' })
  const back = await read(id)
  const holder = await currentHolder(back)
  expect(holder).toMatch(/ \(dealer stock\)$/)
  const events = await unitTimeline(id).queryFn()
  expect(events).toMatchObject([
    { event_type: 'status_changed', previous_status: 'sold', new_status: 'in_stock', source_type: 'manual' },
    { event_type: 'sold', notes: `Manual sale — client ${clientId}` },
  ])
  const report = unitReportHtml(back, holder, events.reverse())
  expect(report).toContain('Inverter &lt;1 kVA&gt;')
  expect(report).toContain('Recipient: Sipho<')
  expect(unitReportHtml(back, holder, [])).toContain('No events recorded.')

  const other = await newTenant(backend)
  core.backendClient = await clientFor(backend, other.people.branch_manager)
  await expect(changeSerialUnitStatus(back, { status: 'sold', clientId, note: '' })).rejects.toThrow()
  expect(await serialExceptions(tenant.id).queryFn()).toEqual([])
  core.backendClient = await clientFor(backend, tenant.people.cashier)
})

it('lists each thing that is wrong with a unit, and nothing of a sound one', async () => {
  const bare = await newUnit({ unit_number: 'U-9', status: 'sold' })
  const twins = [await newUnit({ serial_number: 'T1' }), await newUnit({ serial_number: 'T2' })]
  for (const [place, unit_id] of twins.entries()) {
    await insert('stock_unit_identifiers', {
      unit_id,
      identifier_type: 'imei',
      identifier_value: ['A77', 'a77 '][place],
    })
  }
  const found = await serialExceptions(tenant.id).queryFn()
  expect(found.map(({ unit_id, issue }) => [unit_id, issue]).sort()).toEqual(
    [
      [bare, 'Missing serial'],
      [bare, 'Sold without client'],
      ...twins.map((unit) => [unit, 'Duplicate identifier']),
    ].sort(),
  )
})

it.each([
  ['Received by: Thandi Nkosi; signed', 'Thandi Nkosi'],
  ['Left at gate. RECEIVED BY Sipho \r\nlate', 'Sipho'],
  ['Handover to Thandi', ''],
  [null, ''],
])('reads from the notes %j who received it', (notes, name) => {
  expect(receivedByFromNotes(notes)).toBe(name)
})
