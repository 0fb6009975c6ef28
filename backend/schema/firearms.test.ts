/*
 * Checks how movements of firearms and ammunition become numbered rows of a register, and how
 * those rows are corrected, closed by month, returned, searched and kept from people without the
 * right. Where a test needs movements, goods go through receive, invoice, sellAtTill or plain SQL;
 * generate then turns them into rows and register reads them back, while enter writes a row by
 * hand. Helpers built on query go straight to the database, those built on owner go through a
 * client and meet its rights. The backend is shared, but shop, products and client are set anew
 * before each test, so row numbers start at 1 again.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { newSale, openShop, type Shop } from '../functions/sync-terminal-data/fixtures'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  startServerBackend,
  startTestBackend,
} from '../testing'
import { insert as insertInto, openBook } from './openSchema'

let backend: Backend
let shop: Shop
let owner: Client
/** A pistol and a box of 50 cartridges. */
let pistol: string
let cartridges: string
let botha: string

// An unset or empty DATABASE_URL selects startTestBackend. The two minutes are for the start,
// which may outlast Vitest's default limit for a hook.
beforeAll(async () => {
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
}, 120_000)
afterAll(() => backend.close())

const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]
/**
 * Gives the first column of the first row, whatever its name. With no row it gives undefined
 * instead of failing, so a lookup that finds nothing shows up only in the step that uses it.
 */
const value = async (text: string, ...values: unknown[]) =>
  Object.values((await query<object>(text, ...values))[0] ?? {})[0] as unknown
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

beforeEach(async () => {
  shop = await openShop(backend)
  const { id: tenant_id, branchId, people } = shop.tenant
  await openBook(backend.context.db, tenant_id, branchId)
  owner = await clientFor(backend, people.customer_admin)
  // Two products of the shop are taken over and turned by the updates below into a firearm tracked
  // by serial number and ammunition sold by the box.
  pistol = shop.cola
  cartridges = shop.bread
  // Stock from the opening of the shop would have no register rows behind it. The shelf equals
  // debits less credits only if both start from nothing.
  await query('delete from branch_stock where product_id = any ($1)', [pistol, cartridges])
  await query('delete from stock_movements where product_id = any ($1)', [pistol, cartridges])
  await query(
    `update products set tracking_mode = 'serial', firearms_register = 'firearm', product_make = 'Vektor', model = 'SP1',
       calibre = '9 mm' where id = $1`,
    pistol,
  )
  // pack_qty_base turns boxes into cartridges: stock and sales count boxes, the register counts
  // single cartridges.
  await query(
    `update products set firearms_register = 'ammunition', calibre = '9 mm', pack_qty_base = 50 where id = $1`,
    cartridges,
  )
  botha = await insert('fin_customers', { tenant_id, name: 'Jan Botha', credit_limit: 100_000 })
  // The identity number is kept apart from the client, under party type and id, and generated rows
  // take it from there.
  const id = { identifier_type: 'sa_id_number', identifier_value: '8001015009087' }
  await insert('party_identifiers', { tenant_id, party_type: 'client', party_id: botha, ...id })
})

/**
 * Books goods in by a header and one line, has internal.receive_goods do the stock work and
 * returns the units of that line. They come ordered by serial number, so a caller that
 * destructures them must pass its serials in that order. An empty list of serials is for goods
 * without them, such as cartridges.
 */
async function receive(product_id: string, quantity: number, serials: string[] = []) {
  const { id: tenant_id, branchId: branch_id, people } = shop.tenant
  const grv_id = await insert('grv_headers', { tenant_id, branch_id })
  const lineId = await insert('grv_lines', {
    grv_id,
    product_id,
    quantity_received: quantity,
    unit_cost: 100,
  })
  await query(
    'select internal.receive_goods($1, $2, $3, true)',
    grv_id,
    JSON.stringify([{ lineId, serials }]),
    people.branch_manager.id,
  )
  return query<{ id: string }>(
    'select id from stock_units where grv_line_id = $1 order by serial_number',
    lineId,
  )
}

/**
 * Sells one pistol to the client through the sales-documents function. The id is drawn here and
 * handed back, so that a credit note can name the invoice it reverses.
 */
async function invoice(unit: string) {
  const body = {
    action: 'invoice',
    invoiceId: randomUUID(),
    bookId: await value('select book_id from branches where id = $1', shop.tenant.branchId),
    branchId: shop.tenant.branchId,
    clientId: botha,
    lines: [
      {
        product_id: pistol,
        description: 'Pistol',
        quantity: 1,
        unit_price_excl: 1,
        vat_rate: 15,
        unit_ids: [unit],
      },
    ],
  }
  const { data } = await owner.functions.invoke('sales-documents', { body })
  // A refused invoice must fail here; otherwise it would surface later as a credit missing from
  // the register.
  expect(data).toMatchObject({ ok: true })
  return body.invoiceId
}

/**
 * Sends a sale as a till syncs it. The total stays 38 whatever the quantity, so two boxes cost 19
 * each. The last argument overrides fields of the fixture, such as created_at for a sale that
 * arrives late, or customer_name for a buyer who is no client.
 */
const sellAtTill = (product_id: string, quantity: number, units: string[] = [], sale = {}) => {
  const item = newSale(shop, sale)
  const line = { id: randomUUID(), product_id, quantity, unit_price: 38 / quantity, subtotal: 38 }
  return shop.ask('sync_sale', {
    item: { ...item, sale_items: [line], order_items: [], stock_unit_ids: units } as never,
  })
}

/**
 * Dates are cast to text so that they compare as strings, and the quantity to float so that it
 * arrives as a number. Row order matters to callers that take the last row or a slice.
 */
const register = (branch = shop.tenant.branchId, type = 'stock_firearms') =>
  query<Record<string, unknown>>(
    `select entry_seq, entry_date::text, happened_on::text, direction, serial_numbers, party_full_names, party_id_number,
       ammo_quantity::float from fc_register_entries where branch_id = $1 and register_type = $2 order by entry_seq`,
    branch,
    type,
  )

/**
 * The period is wide enough for whatever the tests move, so a movement is not missed for its date.
 * The data of the answer is the number of rows added.
 */
const generate = (branch = shop.tenant.branchId) =>
  owner
    .rpc('fc_generate_entries_from_events', {
      p_tenant: shop.tenant.id,
      p_branch: branch,
      p_from: '2000-01-01',
      p_to: '2100-01-01',
    } as never)
    .throwOnError()

/**
 * Asks the database for the day, since the clock or time zone of the test process may put midnight
 * elsewhere.
 */
const today = async () => (await value('select internal.day_of(now())::text')) as string
/** As many debits and credits. */
const sums = async (branch?: string, type?: string) => {
  const rows = await register(branch, type)
  const of = (direction: string) => rows.filter((row) => row.direction === direction).length
  return [of('debit'), of('credit')]
}

// P1 is sold and credited, P2 goes to the second store, P3 stays. The first branch thus has debits
// for P1, P2, P3 and P1 again, and credits for P1 and P2: 4 less 2 leaves a shelf of 2. The second
// branch has one debit, P2.
it('enters whatever comes to a store or leaves it, and equals the shelf', async () => {
  const { id: tenant_id, branchId, people } = shop.tenant
  const second = await insert('branches', {
    customer_id: tenant_id,
    name: 'Second',
    code: randomUUID().slice(0, 8),
  })
  const [sold, sent, kept] = await receive(pistol, 3, ['P1', 'P2', 'P3'])
  const original_invoice_id = await invoice(sold!.id)

  const transfer = await insert('transfer_headers', {
    tenant_id,
    from_branch_id: branchId,
    to_branch_id: second,
    status: 'draft',
  })
  const line = await insert('transfer_lines', { transfer_id: transfer, product_id: pistol, quantity_sent: 1 })
  // The transfer line gives only product and quantity; this link says which pistol travels, so
  // that both branches can name P2.
  await insert('document_line_units', {
    tenant_id,
    doc_type: 'transfer',
    doc_id: transfer,
    doc_line_id: line,
    unit_id: sent!.id,
  })
  await query(`update transfer_headers set status = 'in_transit' where id = $1`, transfer)
  await query(`update transfer_headers set status = 'received' where id = $1`, transfer)

  const credit = await insert('credit_notes', {
    book_id: await value('select book_id from branches where id = $1', branchId),
    branch_id: branchId,
    customer_id: botha,
    original_invoice_id,
    goods_came_back: true,
    created_by: people.branch_manager.id,
  })
  const item = await insert('credit_note_items', {
    credit_note_id: credit,
    product_id: pistol,
    quantity: 1,
    unit_price: 1,
    vat_rate: 15,
    vat_amount: 0.15,
    line_total_excl: 1,
    subtotal: 1,
  })
  await insert('document_line_units', {
    tenant_id,
    doc_type: 'credit_note',
    doc_id: credit,
    doc_line_id: item,
    unit_id: sold!.id,
  })
  // Posting comes after the item and its unit are in place. P1 is then back on the shelf and gets
  // a second row, a debit with the client as the party.
  await owner.rpc('fn_post_credit_note', { p_credit_note_id: credit } as never).throwOnError()

  // Four debits and two credits make six new rows. The second run adds none, so generating again
  // doesn't enter a movement twice.
  expect((await generate()).data).toBe(6)
  expect((await generate()).data).toBe(0)
  // The row of the receiving store was not among the six: generating works on one branch at a
  // time.
  await generate(second)
  expect(await sums()).toEqual([4, 2])
  expect(await sums(second)).toEqual([1, 0])
  const shelf = `select quantity::int from branch_stock where branch_id = $1 and product_id = $2`
  expect([await value(shelf, branchId, pistol), await value(shelf, second, pistol)]).toEqual([2, 1])
  expect((await register()).filter((row) => row.party_full_names === 'Jan Botha')).toMatchObject([
    { direction: 'credit', serial_numbers: ['P1'], party_id_number: '8001015009087' },
    { direction: 'debit', serial_numbers: ['P1'], party_id_number: '8001015009087' },
  ])
  expect((await register(second))[0]).toMatchObject({ direction: 'debit', serial_numbers: ['P2'] })

  // Picked for an order it still lies in the store; a delivery note takes it along.
  const open = () =>
    query('select direction, party_full_names from internal.register_movements($1)', branchId)
  // What has happened so far is on the register, so register_movements lists just what is still to
  // be entered. Picking P3 and putting it back must add nothing to that list.
  for (const status of ['picked', 'in_stock']) {
    const change = [JSON.stringify({ status }), '{"source_type": "sales_order"}']
    await query('select internal.move_units(array[$1::uuid], $2, $3)', kept!.id, ...change)
    expect(await open()).toEqual([])
  }
  const note = await insert('delivery_notes', { tenant_id, branch_id: branchId, customer_name: 'Farm Watch' })
  const sentItem = await insert('delivery_note_items', {
    tenant_id,
    delivery_note_id: note,
    product_id: pistol,
    quantity: 1,
  })
  const pick = {
    tenant_id,
    doc_type: 'delivery_note',
    doc_id: note,
    doc_line_id: sentItem,
    unit_id: kept!.id,
  }
  // The link between pistol and note item is enough to count as leaving, before the note is
  // dispatched.
  await insert('document_line_units', pick)
  expect(await open()).toEqual([{ direction: 'credit', party_full_names: 'Farm Watch' }])
  // It is delivered, and its invoice voided while the note stands: it has left once.
  await query(`update delivery_notes set status = 'dispatched' where id = $1`, note)
  // Neither change may add a movement: a second credit would take P3 out twice, and a debit would
  // put it back on the shelf although the note still has it.
  for (const status of ['sold', 'picked']) {
    const change = [JSON.stringify({ status }), '{"source_type": "invoice"}']
    await query('select internal.move_units(array[$1::uuid], $2, $3)', kept!.id, ...change)
    expect(await open()).toHaveLength(1)
  }

  // What was thought lost is found, and put aside for an order at once.
  const [found] = await receive(pistol, 1, ['P4'])
  // The receipt is a debit, the loss a credit and the finding a debit again, even though P4 goes
  // straight to picked without passing through in_stock.
  for (const status of ['lost_stolen', 'picked']) {
    const change = [JSON.stringify({ status }), '{"source_type": "manual"}']
    await query('select internal.move_units(array[$1::uuid], $2, $3)', found!.id, ...change)
  }
  const ways = `select direction from internal.register_movements($1) where 'P4' = any (serial_numbers) order by happened_at`
  expect((await query(ways, branchId)).map((row) => Object.values(row as object)[0])).toEqual([
    'debit',
    'credit',
    'debit',
  ])
})

/**
 * Builds an insert under the given client; row is spread last, so a test can override each
 * default. The default make satisfies the rule that a row needs a make or a serial number. A
 * refusal comes back as error in the answer unless the caller adds throwOnError.
 */
const enter = (row: Record<string, unknown>, client = owner) =>
  client
    .from('fc_register_entries')
    .insert({
      tenant_id: shop.tenant.id,
      branch_id: shop.tenant.branchId,
      register_type: 'stock_firearms',
      direction: 'debit',
      make: 'Vektor',
      ...row,
    } as never)
    .select()
    .single()
/**
 * The start may be given as a day within the month: a pack asked for with the 15th comes back
 * starting on the 1st.
 */
const certify = (period_start: string, register_type = 'stock_firearms') =>
  owner
    .from('fc_certification_packs')
    .insert({
      tenant_id: shop.tenant.id,
      branch_id: shop.tenant.branchId,
      register_type,
      period_start,
    } as never)
    .select()
    .single()
/**
 * Both ends belong to the period, so one day given twice is a valid return of that day.
 */
const makeReturn = (period_start: string, period_end: string, return_type = 'saps_350a', is_nil = false) =>
  owner
    .from('fc_cfr_returns')
    .insert({
      tenant_id: shop.tenant.id,
      branch_id: shop.tenant.branchId,
      return_type,
      period_start,
      period_end,
      is_nil,
    } as never)
    .select()
    .single()
/**
 * A refusal is dropped here and gives null; the test of rights calls the function itself to see
 * the error.
 */
const check = async (type = 'stock_firearms') =>
  (
    await owner.rpc('check_firearms_register', {
      _branch_id: shop.tenant.branchId,
      _register_type: type,
    } as never)
  ).data
/**
 * Counts from the first of the previous month: 15 adds 14 days to the 1st. Appending an empty
 * string turns the date into text. Up to 28 the day exists in each month.
 */
const lastMonth = async (day: number) =>
  (await value(
    `select (date_trunc('month', internal.day_of(now())) - interval '1 month')::date + $1::int - 1 || ''`,
    day,
  )) as string

it('closes a month, and dates what comes later on the day it enters', async () => {
  const day = await lastMonth(15)
  // Row 26 is the first on page 2, as a page holds 25. The number 99 and the hash are sent on
  // purpose: the database numbers the rows itself and takes no notice of 99.
  for (let row = 1; row <= 26; row++) {
    const { data } = await enter({
      entry_date: day,
      serial_numbers: [`S${row}`],
      entry_seq: 99,
      row_hash: 'mine',
    }).throwOnError()
    expect(data).toMatchObject({ entry_seq: row, page_no: row > 25 ? 2 : 1 })
  }
  expect((await certify(await today())).error?.message).toContain("isn't over")
  const { data: pack } = await certify(day).throwOnError()
  // The pack keeps the number and hash of the last row of its month, against which a later loss of
  // rows can be noticed.
  const last = await query<{ id: string; row_hash: string }>(
    'select id, row_hash from fc_register_entries where branch_id = $1 and entry_seq = 26',
    shop.tenant.branchId,
  )
  expect(pack).toMatchObject({
    period_start: await lastMonth(1),
    first_entry_seq: 1,
    last_entry_seq: 26,
    page_count: 2,
    last_row_hash: last[0]!.row_hash,
  })
  expect((await certify(day)).error?.message).toContain('certified already')
  expect((await enter({ entry_date: day })).error?.message).toContain('is closed')

  // A till comes back with a sale of that month.
  const [unit] = await receive(pistol, 1, ['LATE'])
  await sellAtTill(pistol, 1, [unit!.id], { created_at: `${day}T10:00:00+02:00`, patron_id: botha })
  // A correction is a new row that points at the old one. Unlike the plain entry refused above, it
  // may name a day of the closed month: the row is dated today and the named day goes into
  // happened_on.
  const correction = { supersedes_entry_id: last[0]!.id, entry_date: day, serial_numbers: ['S27'] }
  expect((await enter(correction)).error?.message).toContain('Reason is required')
  // The inserts refused before this one used up no number, so the correction becomes row 27. An
  // entry can be corrected once; a second attempt is told which row did it.
  await enter({ ...correction, correction_reason: 'Misread' }).throwOnError()
  expect((await enter({ ...correction, correction_reason: 'Misread' })).error?.message).toContain(
    'corrected already, by row 27',
  )
  await generate()
  const late = { entry_date: await today(), happened_on: day }
  // The slice skips the 26 rows of the closed month. For the receipt happened_on is null, because
  // it is entered on the day it happened.
  expect((await register()).slice(26)).toMatchObject([
    { ...late, serial_numbers: ['S27'] },
    { ...late, direction: 'credit', serial_numbers: ['LATE'], party_full_names: 'Jan Botha' },
    { entry_date: await today(), happened_on: null, direction: 'debit' },
  ])
  expect(await check()).toMatchObject({ rows: 29, broken_at: null, lost_month: null })

  // Whoever can write in the database leaves traces.
  const change =
    'update fc_register_entries set party_full_names = $2 where branch_id = $1 and entry_seq = 12'
  // The name is part of what the check covers, so a change made directly in the table shows at row
  // 12, and putting the old value back mends it.
  await query(change, shop.tenant.branchId, 'Piet Nel')
  expect(await check()).toMatchObject({ broken_at: 12 })
  await query(change, shop.tenant.branchId, null)
  // Cutting off the end leaves rows 1 to 21 an unbroken chain, so broken_at stays null. The loss
  // shows against the certified pack, which runs to row 26.
  await query('delete from fc_register_entries where branch_id = $1 and entry_seq > 21', shop.tenant.branchId)
  expect(await check()).toMatchObject({ broken_at: null, lost_month: await lastMonth(1) })
})

it('returns each movement in one week, and none without its buyer', async () => {
  const day = await today()
  const [unit] = await receive(pistol, 1, ['T1'])
  await receive(cartridges, 5)
  // This buyer has only a name, while the cartridges go to a client with an identity number. One
  // sale is therefore enough to hold up the return.
  await sellAtTill(pistol, 1, [unit!.id], { customer_name: 'Thandi' })
  await sellAtTill(cartridges, 2, [], { patron_id: botha })
  expect((await makeReturn(day, day)).error?.message).toContain('The buyer of 1 sale')
  const { data: open } = await owner
    .rpc('firearms_open_matters', { _branch_id: shop.tenant.branchId } as never)
    .throwOnError()
  const [movement] = (open as unknown as { movements: Record<string, unknown>[] }).movements
  expect(movement).toMatchObject({ direction: 'credit', serial_numbers: ['T1'], party_full_names: 'Thandi' })
  // The source_event_id makes this handwritten row the entry of that very movement. The movement
  // then decides day and direction: neither the old date given here nor the default debit of enter
  // survives.
  const bought = {
    source_event_id: movement!.source_event_id,
    entry_date: '2020-01-01',
    serial_numbers: ['T1'],
    party_full_names: 'Thandi',
    party_id_number: '9001015009086',
  }
  expect((await enter(bought).throwOnError()).data).toMatchObject({ entry_date: day, direction: 'credit' })
  expect((await enter(bought)).error?.message).toContain('on the register already')

  // No call of generate came before, yet the return counts two rows, the receipt and the sale, so
  // what was outstanding has been entered without it.
  const { data: first } = await makeReturn(day, day).throwOnError()
  expect(first).toMatchObject({ entry_count: 2, is_nil: false })
  expect((await makeReturn(day, day)).error?.message).toContain('made already')
  expect((await makeReturn(day, day, 'saps_350b')).data).toMatchObject({ entry_count: 2 })
  // Five boxes of 50 came in and two were sold, hence 250 and 100.
  expect((await register(undefined, 'stock_ammunition')).map((row) => row.ammo_quantity)).toEqual([250, 100])

  const { id } = first as unknown as { id: string }
  const submit = (change: object) =>
    owner
      .from('fc_cfr_returns')
      .update(change as never)
      .eq('id', id)
      .select('id')
  // The owner may write the submission fields but not the count. The order of the three updates
  // matters: the last is refused because the second has set submitted_at.
  expect((await submit({ entry_count: 0 })).error?.message).toContain('permission denied')
  expect((await submit({ submitted_at: new Date().toISOString() })).data).toHaveLength(1)
  expect((await submit({ submitted_to: 'Nobody' })).error?.message).toContain('was submitted')

  // It comes back after the return: from the buyer whom somebody has written down, on the first open day.
  const sale = await value(
    'select id from sales where customer_name = $1 and branch_id = $2',
    'Thandi',
    shop.tenant.branchId,
  )
  await query(`update sales set payment_status = 'voided' where id = $1`, sale)
  await generate()
  expect((await register()).at(-1)).toMatchObject({
    direction: 'debit',
    happened_on: day,
    party_id_number: '9001015009086',
  })
  // Dates written year first sort as text, so the comparison works on strings. The day itself is
  // already covered by a return, which pushes the row to a later one.
  expect(String((await register()).at(-1)!.entry_date) > day).toBe(true)
})

it('shows and takes rows only with the right to them', async () => {
  const entry_date = await today()
  await enter({ entry_date, party_id_number: '8001015009087' }).throwOnError()
  const place = { tenantId: shop.tenant.id, branchId: shop.tenant.branchId }
  for (const role of ['hr_manager', 'branch_manager', 'cashier']) {
    const client = await clientFor(backend, await newPerson(backend, role, place))
    // Reading without the right gives an empty list, not an error, whereas writing and checking
    // are refused with 42501, PostgreSQL's code for insufficient privilege.
    expect((await client.from('fc_register_entries').select('id')).data).toEqual([])
    // The second row names an event that doesn't exist; it too must fail for the missing right,
    // not for the unknown event.
    for (const row of [{ entry_date }, { entry_date, source_event_id: randomUUID() }]) {
      expect((await enter(row, client)).error?.code).toBe('42501')
    }
    const { error } = await client.rpc('check_firearms_register', {
      _branch_id: place.branchId,
      _register_type: 'stock_firearms',
    } as never)
    expect(error?.code).toBe('42501')
  }
  // The role is one refused in the loop, plus a single permission: it opens reading and leaves
  // writing refused.
  const person = await newPerson(backend, 'branch_manager', place)
  await insert('user_permissions', {
    user_id: person.id,
    customer_id: place.tenantId,
    permission: 'view_firearms_register',
  })
  const reader = await clientFor(backend, person)
  expect((await reader.from('fc_register_entries').select('id')).data).toHaveLength(1)
  expect((await enter({ entry_date }, reader)).error?.code).toBe('42501')
  // Each case spoils one field, as its value is spread last. A make of one space counts as none,
  // and no serial number is given. The last two are stopped by check constraints, recognised by
  // name.
  for (const [wrong, refusal] of [
    [{ make: ' ' }, 'Enter a make or a serial number'],
    [{ entry_date: '2072-01-01' }, 'This day has not come yet'],
    [{ direction: 'sideways' }, /fc_register_entries_direction_check/],
    [{ register_type: 'guns' }, /fc_register_entries_register_type_check/],
  ] as const) {
    expect((await enter({ entry_date, ...wrong })).error?.message).toMatch(refusal)
  }
})

it('lets nobody take a pistol off the register, or name its buyer, who has no right to', async () => {
  const person = await newPerson(backend, 'hr_manager', { tenantId: shop.tenant.id })
  // Selecting the id tells a real change, which gives one row, from an update that matched
  // nothing, which gives an empty list and no error.
  const toNone = async (client: Client) =>
    client.from('products').update({ firearms_register: 'none' }).eq('id', pistol).select('id')
  expect((await toNone(await clientFor(backend, person))).error?.code).toBe('42501')

  // Another company writes a number under the id of this one's client.
  const { id: tenant_id } = await newTenant(backend)
  // The party id is the same, the company and number are different. A lookup by party alone could
  // pick this one, but the generated row must carry the number kept by the shop's own tenant.
  await insert('party_identifiers', {
    ...{ tenant_id, party_type: 'client', party_id: botha },
    ...{ identifier_type: 'sa_id_number', identifier_value: '9001015009086' },
  })
  const [unit] = await receive(pistol, 1, ['B1'])
  await invoice(unit!.id)
  await generate()
  expect((await register()).at(-1)).toMatchObject({ direction: 'credit', party_id_number: '8001015009087' })
  expect((await toNone(owner)).data).toHaveLength(1)
})

it('finds a row by its serial number, the surname or the number of an identity paper', async () => {
  const entry_date = await today()
  const known = { party_full_names: 'Jan', party_surname: 'Botha', party_id_number: '8001015009087' }
  await enter({ entry_date, serial_numbers: ['F-77', 'B-78'], ...known }).throwOnError()
  await enter({ entry_date, serial_numbers: ['F-79'] }).throwOnError()
  // Lower case, the second of two serial numbers and the first eight digits each find row 1. Row 2
  // is there to show that a search doesn't simply return everything.
  for (const words of ['b-78', 'botha', '80010150']) {
    const { data } = await owner.from('fc_register_list').select('entry_seq').ilike('words', `%${words}%`)
    expect(data).toEqual([{ entry_seq: 1 }])
  }
})

it('numbers the rows of many hands without a gap', async () => {
  const entry_date = await today()
  // Sent at once, the inserts compete for the next number. Which of them gets which isn't fixed,
  // so only the sequence from 1 to 60 is compared.
  await Promise.all(
    Array.from({ length: 60 }, (_, n) => enter({ entry_date, serial_numbers: [`N${n}`] }).throwOnError()),
  )
  expect((await register()).map((row) => row.entry_seq)).toEqual(Array.from({ length: 60 }, (_, n) => n + 1))
  expect(await check()).toMatchObject({ rows: 60, broken_at: null })
})
