import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { insert as insertInto } from '../../schema/openSchema'
import { type Backend, type Client, clientFor, startTestBackend } from '../../testing'
import { openShop, type Shop } from '../sync-terminal-data/fixtures'

let backend: Backend
let shop: Shop
let manager: Client
let cashier: Client

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
  manager = await clientFor(backend, shop.tenant.people.branch_manager)
  cashier = await clientFor(backend, shop.tenant.people.cashier)
})

const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]
const value = async (text: string, ...values: unknown[]) =>
  Object.values((await query<object>(text, ...values))[0] ?? {})[0] as unknown
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)
const onShelf = () => value('select quantity::float from branch_stock where product_id = $1', shop.cola)

async function act(person: Client, body: Record<string, unknown>) {
  const { data, error } = await person.functions.invoke('sales-documents', { body })
  return error ? { ok: false, ...(await error.context.json()) } : data
}

const unit = (serial_number: string) =>
  insert('stock_units', {
    tenant_id: shop.tenant.id,
    branch_id: shop.tenant.branchId,
    product_id: shop.cola,
    serial_number,
  })

const statuses = async (units: string[]) =>
  Promise.all(units.map((id) => value('select status from stock_units where id = $1', id)))

it('writes a note by hand whole, and puts each of its steps on the history of its serial units', async () => {
  const units = [await unit('S1'), await unit('S2')]
  const line = { description: 'Cola', quantity: 1, unit_price_excl: 100, vat_rate: 15 }
  const note = (unit_ids: string[]) => ({
    action: 'write_note',
    noteId: randomUUID(),
    branchId: shop.tenant.branchId,
    customerName: ' Hall ',
    lines: [{ ...line, product_id: shop.cola, quantity: unit_ids.length, unit_ids }, line],
  })
  const first = note([units[0]!])
  expect(await act(cashier, first)).toEqual({ ok: true, number: 'DN-000001' })
  expect(await act(cashier, first)).toEqual({ ok: true, number: 'DN-000001' })
  expect(await act(cashier, note(units))).toMatchObject({
    ok: false,
    error: 'Serial S1 is no longer in stock',
  })
  expect([await onShelf(), ...(await statuses(units))]).toEqual([9, 'picked', 'in_stock'])
  const stranger = await openShop(backend)
  const outsider = await clientFor(backend, stranger.tenant.people.branch_manager)
  expect(await act(outsider, note([units[1]!]))).toMatchObject({ ok: false })

  const write = (changes: Record<string, string>) =>
    cashier.from('delivery_notes').update(changes).eq('id', first.noteId).select('id')
  expect((await write({ status: 'delivered', recipient_name: 'Thandi' })).error?.message).toBe(
    "This document is created already and can't become delivered",
  )
  await write({ status: 'dispatched' }).throwOnError()
  await write({ status: 'delivered', recipient_name: 'Thandi' }).throwOnError()
  const events = await query(
    `select event_type, notes, actor_id = $2 as "isHis" from stock_unit_events
     where unit_id = $1 and source_type = 'delivery_note' order by occurred_at`,
    units[0],
    shop.tenant.people.cashier.id,
  )
  expect(events).toEqual([
    { event_type: 'picked', notes: null, isHis: true },
    { event_type: 'dispatched', notes: null, isHis: true },
    { event_type: 'delivered', notes: 'Handover to Thandi', isHis: true },
  ])
  await act(manager, { action: 'void', document: 'delivery_note', id: first.noteId, reason: 'Refused' })
  expect([await onShelf(), ...(await statuses(units))]).toEqual([10, 'in_stock', 'in_stock'])
})
