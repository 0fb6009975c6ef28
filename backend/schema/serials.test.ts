/*
 * Tests products tracked by serial number, where the units on file and the quantity in
 * branch_stock have to agree. Clients call add_stock_units, change_unit_status and missing_serials
 * as a signed-in person, while query and insert go straight to the database to set up and inspect.
 * After a step the tests compare stock with missing, since either could be right while the other
 * has drifted.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Backend, type Client, clientFor, newTenant, startTestBackend, type Tenant } from '../testing'
import { insert as insertInto } from './openSchema'

let backend: Backend
let tenant: Tenant
let cashier: Client
let pistol: string
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

// Every test gets a new company, cashier and product. Serial numbers such as S1 can thus be used
// again, and a test may replace the cashier.
beforeEach(async () => {
  tenant = await newTenant(backend)
  cashier = await clientFor(backend, tenant.people.cashier)
  pistol = await insert('products', {
    customer_id: tenant.id,
    name: 'Pistol',
    sku: 'P',
    tracking_mode: 'serial',
  })
})

type Given = { id?: string; serial_number: string } & Record<string, unknown>
/**
 * A unit's own id goes before the random one, which lets a test send the same unit twice. Errors
 * are returned in the answer and not thrown, so a caller that ignores the answer will not notice a
 * refusal.
 */
const add = (units: Given[], areMissing = false) =>
  cashier.rpc('add_stock_units', {
    p_branch_id: tenant.branchId,
    p_product_id: pistol,
    p_units: units.map((unit) => ({ id: randomUUID(), ...unit })),
    p_are_missing: areMissing,
  })
/**
 * The caller also says which status it last saw the unit in, so steps in a row must pass on the
 * status they have just set.
 */
const move = (unit: string, seen: string, status: string) =>
  cashier.rpc('change_unit_status', {
    p_unit_id: unit,
    p_seen: seen,
    p_status: status,
    p_client_id: null!,
    p_note: '',
  })
/**
 * Undefined, not 0, while the product has no stock row at the branch.
 */
const stock = async () =>
  (
    await query<{ quantity: number }>(
      'select quantity::float from branch_stock where branch_id = $1 and product_id = $2',
      tenant.branchId,
      pistol,
    )
  )[0]?.quantity
/**
 * Each entry reads quantity on hand, units on file, units still to be captured. Unlike the other
 * calls, this one throws on an error.
 */
const missing = async () => {
  const { data } = await cashier.rpc('missing_serials', { _branch_id: tenant.branchId }).throwOnError()
  return data.map(({ branch_qty, live_units, missing }) => [Number(branch_qty), live_units, missing])
}
const goods = (quantity: number) =>
  insert('branch_stock', { branch_id: tenant.branchId, product_id: pistol, quantity })

it('keeps units, their marks and their history from direct writes', async () => {
  const id = randomUUID()
  await add([
    {
      id,
      serial_number: 'S1',
      identifiers: [
        { type: 'barrel', value: ' B1 ' },
        { type: 'bolt', value: ' ' },
      ],
    },
  ])
  for (const change of [
    cashier.from('stock_units').update({ serial_number: 'OTHER' }).eq('id', id).select('id'),
    cashier.from('stock_unit_identifiers').delete().eq('unit_id', id).select('id'),
    cashier
      .from('stock_unit_events')
      .insert({ unit_id: id, event_type: 'sold', occurred_at: '2020-01-01' })
      .select('id'),
  ]) {
    // A direct write may fail with an error or simply match no rows. Either will do, as long as no
    // row comes back as changed.
    expect((await change).data ?? []).toEqual([])
  }
  // The serial number itself becomes the first mark, the barrel number is trimmed and the blank
  // bolt is left out. A single row also proves that the attempted sold event was not stored.
  expect(
    await query(
      `select serial_number, unit_number is not null as numbered, event_type, to_branch_id, actor_id, (
         select string_agg(identifier_type || ' ' || identifier_value, ', ' order by not is_primary) from stock_unit_identifiers
         where unit_id = unit.id) as marks
       from stock_units as unit join stock_unit_events on unit_id = unit.id where unit.id = $1`,
      id,
    ),
  ).toEqual([
    {
      serial_number: 'S1',
      numbered: true,
      event_type: 'received',
      to_branch_id: tenant.branchId,
      actor_id: tenant.people.cashier.id,
      marks: 'manufacturer S1, barrel B1',
    },
  ])
})

it('captures what is missing whole or not at all, and once', async () => {
  await goods(5.5)
  await add([{ serial_number: 'OLD' }])
  // It was one of the five.
  expect([await stock(), await missing()]).toEqual([5.5, [[5.5, 1, 4]]])

  // Each key is a piece of the expected message. Numbers are compared without regard to case or
  // outer spaces, so old clashes with OLD and ab1 with "AB1 ". The last list has five units where
  // four are missing.
  const refused = {
    'Already on file: old': [{ serial_number: 'N1' }, { serial_number: 'old' }],
    twice: [{ serial_number: 'ab1' }, { serial_number: 'AB1 ' }],
    required: [{ serial_number: 'N1' }, { serial_number: ' ' }],
    'Somebody else': ['A', 'B', 'C', 'D', 'E'].map((serial_number) => ({ serial_number })),
  }
  for (const [words, units] of Object.entries(refused)) {
    expect((await add(units, true)).error?.message).toContain(words)
  }
  // N1 was valid in two of the refused lists, so an unchanged count shows that nothing of them was
  // kept.
  expect(await missing()).toEqual([[5.5, 1, 4]])

  // The ids are made once, before the loop, so the second attempt sends the same units. It must
  // succeed without adding any: 1 + 4 = 5. The half piece left of 5.5 is not reported as missing.
  const units = ['N1', 'N2', 'N3', 'N4'].map((serial_number) => ({ id: randomUUID(), serial_number }))
  for (const _attempt of ['unanswered', 'repeated']) expect((await add(units, true)).error).toBeNull()
  expect([await stock(), await missing()]).toEqual([5.5, []])
  expect(await query('select from stock_units where product_id = $1', pistol)).toHaveLength(5)
})

it('takes the stock along when a unit comes, goes and is found again by hand', async () => {
  const id = randomUUID()
  await add([{ id, serial_number: 'S1', cost: 4000 }, { serial_number: 'S2' }])
  // The number is the stock after the step, starting from 2. Units in repair or on loan still
  // count. A lost one is taken off once, so writing it off afterwards leaves 1, and finding it
  // again gives 2.
  const steps = [
    ['in_repair', 2],
    ['lost_stolen', 1],
    ['written_off', 1],
    ['in_stock', 2],
    ['on_loan', 2],
  ] as const
  let seen = 'in_stock'
  for (const [status, left] of steps) {
    expect((await move(id, seen, status)).error).toBeNull()
    expect([status, await stock(), await missing()]).toEqual([status, left, []])
    seen = status
  }
  // A count has found before that it is gone.
  await query('update branch_stock set quantity = 1 where product_id = $1', pistol)
  // The count already took the unit off while it was on loan. Two units on file against a stock of
  // 1 become one against one, so nothing more may be taken off.
  await move(id, seen, 'lost_stolen')
  expect(await stock()).toBe(1)
})

it('leaves to a document what has left with it', async () => {
  const id = randomUUID()
  await add([{ id, serial_number: 'S1' }])
  const { id: tenant_id, branchId: branch_id } = tenant
  const note = await insert('delivery_notes', { tenant_id, branch_id, customer_name: 'Farm' })
  const line = await insert('delivery_note_items', {
    tenant_id,
    delivery_note_id: note,
    product_id: pistol,
    quantity: 1,
  })
  const pick = { tenant_id, doc_type: 'delivery_note', doc_id: note, doc_line_id: line, unit_id: id }
  // The cashier may not write the pick directly, so the same row is then put in through the
  // database itself. It must be there before settle_stock, which takes the stock of this note down
  // to 0.
  expect((await cashier.from('document_line_units').insert(pick)).error?.message).toMatch(/can't be changed/)
  await insert('document_line_units', pick)
  await query(`select internal.settle_stock('delivery_note', $1)`, note)
  expect([await stock(), await missing()]).toEqual([0, []])
  expect((await move(id, 'picked', 'in_stock')).error?.message).toMatch(/left with a delivery note/)

  // Picked for an order, it still lies there.
  await query('delete from document_line_units where unit_id = $1', id)
  await query(`update branch_stock set quantity = 1 where product_id = $1`, pistol)
  // The unit counts as present again once no document line holds it. Otherwise the stock of 1
  // would show a missing serial.
  expect([await stock(), await missing()]).toEqual([1, []])
})

it('shows and does nothing at the branch of another company', async () => {
  await goods(3)
  const stranger = await clientFor(backend, (await newTenant(backend)).people.branch_manager)
  const { data } = await stranger.rpc('missing_serials', { _branch_id: tenant.branchId })
  expect(data).toEqual([])
  // The helper add uses whatever client cashier holds, so this sends the stranger's call to the
  // first company's branch. Reading gave an empty list, but writing must be refused with an error.
  cashier = stranger
  expect((await add([{ serial_number: 'S1' }])).error?.message).toMatch(/no right/)
})
