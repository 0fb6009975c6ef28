/*
 * Drives transfers, stock issues and adjustments through their own functions against a running
 * test backend, then checks the stock that results. A fresh tenant with two branches precedes each
 * test, so the tests can share one backend. Setup and read-back go mostly through plain SQL, while
 * the steps under test go through the client in `core`, which stands for whoever is signed in.
 * Drafts are filled first, serial numbers are named next, and only then is a document dispatched
 * or issued.
 */
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { clientFor, newPerson, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import { createStockIssue, issueStock } from '../issues/stockIssues'
import { documentUnitsQuery, nameUnit, searchUnits } from '../lines/stockUnits'
import { recordStockAdjustment } from '../waste/adjustments'
import {
  addToTransfer,
  cancelTransfer,
  createTransfer,
  dispatchTransfer,
  readTransfer,
  receiveTransfer,
  transferLinesQuery,
} from './transfers'

/**
 * `vi.mock` is lifted above the imports, so the object it hands out has to be lifted too. The
 * modules under test read `backendClient` from this same object, which is why assigning the
 * property later changes who is acting.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

/**
 * Started once for all tests here; what keeps them apart is the new tenant, not a new backend.
 */
const backend = await startTestBackend()
afterAll(() => backend.close())

/**
 * Runs on the database itself and not through the signed-in client, so it works the same whoever
 * is acting. `Row` is the caller's word for the shape: nothing checks it.
 */
const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]

let tenant: Tenant
let source: string
let destination: string
// The tenant comes with one branch, which becomes the source; the destination is added by hand.
// The client is replaced as well, so a test that signs in somebody else doesn't pass that on to
// the next.
beforeEach(async () => {
  tenant = await newTenant(backend)
  source = tenant.branchId
  // `$2` stands twice: one value serves as both name and code.
  const rows = await query<{ id: string }>(
    'insert into branches (customer_id, name, code) values ($1, $2, $2) returning id',
    tenant.id,
    `T${tenant.id.slice(0, 6)}`,
  )
  destination = rows[0]!.id
  // Works for both stores: each sends and receives for itself alone.
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
})

/**
 * Stock is entered at the source alone, so the destination has no row for the product until
 * something arrives. Without `tracking` the mode is null and no serial numbers are asked for.
 */
async function newProduct(quantity: number, tracking?: 'serial'): Promise<string> {
  const rows = await query<{ id: string }>(
    `insert into products (customer_id, name, sku, cost_excl, tracking_mode) values ($1, 'Goods', $2, 10, $3) returning id`,
    tenant.id,
    crypto.randomUUID().slice(0, 8),
    tracking ?? null,
  )
  const { id } = rows[0]!
  await query(
    'insert into branch_stock (branch_id, product_id, quantity) values ($1, $2, $3)',
    source,
    id,
    quantity,
  )
  return id
}

/**
 * Gives the pair [source, destination]. A branch without a row counts as 0, and the cast to float
 * yields numbers that compare directly with the expected ones.
 */
const stockOf = async (productId: string) => {
  const rows = await query<{ branch_id: string; quantity: number }>(
    'select branch_id, quantity::float from branch_stock where product_id = $1',
    productId,
  )
  const at = (branch: string) => rows.find(({ branch_id }) => branch_id === branch)?.quantity ?? 0
  return [at(source), at(destination)]
}

/**
 * Shapes values as the change of a new record: all of them count as changed and nothing was seen
 * before. Each call draws a new id, so saving one result twice repeats the same record.
 */
const change = <Values extends object>(values: Values) => ({
  id: crypto.randomUUID(),
  isNew: true,
  values,
  changes: values,
  seen: {},
})

/**
 * `onHand` defaults to the quantity, which just passes the check in `addToTransfer`. The line is
 * read back because adding returns nothing, and naming units or receiving needs its id.
 */
async function draftWith(productId: string, quantity: number, onHand = quantity) {
  const { id } = await createTransfer(tenant.id)(
    change({ from_branch_id: source, to_branch_id: destination, notes: '' }),
  )
  await addToTransfer(id, [], { productId, quantity, onHand })
  const [line] = await transferLinesQuery(id).queryFn()
  return { id, line: line! }
}

// Each case starts with 30 and sends 24, leaving 6. If 23 arrive, 1 goes back: 7 and 23. If 0
// arrive, or the transfer is cancelled (`null`), all 24 go back: 30 and 0.
it('gives back what fell short, all that never came, and what a cancelled transfer took', async () => {
  const cases = [
    { arrive: 23, left: [7, 23] },
    { arrive: 0, left: [30, 0] },
    { arrive: null, left: [30, 0] },
  ]
  for (const { arrive, left } of cases) {
    const product = await newProduct(30)
    const { id, line } = await draftWith(product, 24)
    await dispatchTransfer(id)
    expect(await stockOf(product)).toEqual([6, 0])
    const receipt = { transferId: id, lines: [{ id: line.id, quantity: arrive ?? 0 }], missingUnits: [] }
    if (arrive === null) await cancelTransfer({ id, status: 'in_transit' })
    else {
      // Two receipts at once must not book the goods in twice. Either may win, so the outcomes are
      // sorted before they are compared.
      const both = await Promise.allSettled([receiveTransfer(receipt), receiveTransfer(receipt)])
      expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
    }
    expect(await stockOf(product)).toEqual(left)

    // Whoever still sees it on its way can neither receive nor cancel it.
    await expect(receiveTransfer(receipt)).rejects.toThrow(/is (received|cancelled) already/)
    // The status passed is the outdated one on purpose: the update expects `in_transit`, finds the
    // transfer finished and refuses.
    await expect(cancelTransfer({ id, status: 'in_transit' })).rejects.toThrow('changed in the meantime')
    expect(await stockOf(product)).toEqual(left)
  }
})

it('sends nothing empty, and no more than there is; more of a product raises its line', async () => {
  const product = await newProduct(5)
  const { id } = await createTransfer(tenant.id)(
    change({ from_branch_id: source, to_branch_id: destination, notes: '' }),
  )
  await expect(dispatchTransfer(id)).rejects.toThrow('Add at least one product')
  // Reads the lines anew for each call, so the second call finds the line of the first and raises
  // it from 4 to 5 instead of inserting another. The call with 6 exceeds the 5 on hand and throws
  // before it writes.
  const add = async (quantity: number) =>
    addToTransfer(id, await transferLinesQuery(id).queryFn(), { productId: product, quantity, onHand: 5 })
  await add(4)
  await add(1)
  await expect(add(6)).rejects.toThrow('only 5 available')
  expect(await transferLinesQuery(id).queryFn()).toMatchObject([{ quantity_sent: 5 }])
  // The count is of lines, not of pieces: 5 pieces on one line give 1.
  expect(await readTransfer(id)).toMatchObject({ status: 'draft', lines: [{ count: 1 }] })

  // The destination sees none of the source's shelves. It says what it needs, and the source sends it.
  const manager = await newPerson(backend, 'branch_manager', { tenantId: tenant.id, branchId: destination })
  // From here on the destination's manager acts. `newProduct` still works, as it doesn't use this
  // client.
  core.backendClient = await clientFor(backend, manager)
  const lines = await transferLinesQuery(id).queryFn()
  // `onHand` is null because the stock is unknown to this person, and that skips the quantity
  // check.
  await addToTransfer(id, lines, { productId: await newProduct(9), quantity: 3, onHand: null })
  expect(await readTransfer(id)).toMatchObject({ lines: [{ count: 2 }] })
  // The transfer has lines by now, so the check for an empty one passes and the refusal comes from
  // the update itself.
  await expect(dispatchTransfer(id)).rejects.toThrow('sent by its source')
})

/**
 * Creates a serial-tracked product with one unit in stock per serial number, so quantity and units
 * agree from the start.
 */
async function newPhones(...serials: string[]) {
  const phone = await newProduct(serials.length, 'serial')
  await query(
    `insert into stock_units (tenant_id, branch_id, product_id, serial_number)
     select $1, $2, $3, unnest($4::text[])`,
    tenant.id,
    source,
    phone,
    serials,
  )
  // Searches only what is in stock at the source, so an id must be fetched before its unit is sent
  // or written off.
  const unitOf = async (serial: string) =>
    (await searchUnits({ branchId: source, productId: phone, status: 'in_stock' }, serial))[0]!.id
  // Maps each serial number to its status and side; a branch other than the source reads as the
  // destination.
  const whereabouts = async () =>
    Object.fromEntries(
      (
        await query<{ serial_number: string; status: string; branch_id: string }>(
          'select serial_number, status, branch_id from stock_units where product_id = $1',
          phone,
        )
      ).map((unit) => [
        unit.serial_number,
        [unit.status, unit.branch_id === source ? 'source' : 'destination'],
      ]),
    )
  return { phone, unitOf, whereabouts }
}

it('moves phones by their serial numbers, and leaves those that never came with the source', async () => {
  const { phone, unitOf, whereabouts } = await newPhones('A1', 'A2', 'A3')
  // Two of the three phones are to go, so A3 shows that units nobody named stay where they are.
  const { id, line } = await draftWith(phone, 2, 3)
  const at = { type: 'transfer' as const, tenantId: tenant.id, documentId: id, lineId: line.id }
  await expect(dispatchTransfer(id)).rejects.toThrow('"Goods" needs 2 serial numbers')
  // Kept now, because A2 can't be found by `unitOf` once it is on its way.
  const missing = await unitOf('A2')
  for (const unit of [await unitOf('A1'), missing]) await nameUnit(at, unit)

  // A line that is taken off takes its numbers along.
  const other = await newPhones('B1')
  // The empty list is right here: this product has no line on the transfer yet.
  await addToTransfer(id, [], { productId: other.phone, quantity: 1, onHand: 1 })
  const added = (await transferLinesQuery(id).queryFn()).find((each) => each.id !== line.id)!
  await nameUnit({ ...at, lineId: added.id }, await other.unitOf('B1'))
  await query('delete from transfer_lines where id = $1', added.id)

  await dispatchTransfer(id)
  // A unit on its way still belongs to the source and changes branch only when it is received.
  expect(await whereabouts()).toMatchObject({ A1: ['in_transit', 'source'], A3: ['in_stock', 'source'] })
  expect(await other.whereabouts()).toEqual({ B1: ['in_stock', 'source'] })
  await receiveTransfer({
    transferId: id,
    lines: [{ id: line.id, quantity: 1 }],
    missingUnits: [missing],
  })
  expect(await whereabouts()).toEqual({
    A1: ['in_stock', 'destination'],
    A2: ['in_stock', 'source'],
    A3: ['in_stock', 'source'],
  })
  // Of 3 phones 2 left and 1 came back, which makes 2; the other one arrived.
  expect(await stockOf(phone)).toEqual([2, 1])
  // Both named units stay on the document, with 1 for the one that came and 0 for the one that
  // didn't.
  expect(await documentUnitsQuery('transfer', id).queryFn()).toMatchObject([{ quantity: 1 }, { quantity: 0 }])
})

// Naming a unit doesn't reserve it: both drafts may hold A1, and dispatching decides. The refused
// one must take no stock, so 2 phones become 1 and not 0.
it('sends a phone that two transfers name with one of them', async () => {
  const { phone, unitOf } = await newPhones('A1', 'A2')
  const unit = await unitOf('A1')
  const drafts = [await draftWith(phone, 1), await draftWith(phone, 1)]
  for (const { id, line } of drafts) {
    await nameUnit({ type: 'transfer', tenantId: tenant.id, documentId: id, lineId: line.id }, unit)
  }
  const both = await Promise.allSettled(drafts.map(({ id }) => dispatchTransfer(id)))
  expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  expect(await stockOf(phone)).toEqual([1, 0])
})

it('writes phones off by their serial numbers, and finds them again', async () => {
  const { phone, unitOf, whereabouts } = await newPhones('A1', 'A2')
  const person = tenant.people.branch_manager
  const issue = await createStockIssue(
    { tenantId: tenant.id, branchId: source },
    person.id,
  )(
    change({
      issue_type: 'sample',
      notes: '',
      items: [{ id: crypto.randomUUID(), product_id: phone, quantity: 1, unit_cost: 10, reason: '' }],
    }),
  )
  await expect(issueStock(issue.id)).rejects.toThrow('needs 1 serial numbers')
  // The item's id is read from the table, since naming a unit needs the line it belongs to.
  const [item] = await query<{ id: string }>(
    'select id from stock_issue_items where stock_issue_id = $1',
    issue.id,
  )
  await nameUnit(
    { type: 'stock_issue', tenantId: tenant.id, documentId: issue.id, lineId: item!.id },
    await unitOf('A1'),
  )
  await issueStock(issue.id)
  // Fetched while A2 is still in stock; the correction further down uses the same id after it was
  // written off.
  const lost = { id: await unitOf('A2'), label: 'A2' }
  // The quantity is 1 for both types; the type gives the sign, so theft takes one and a correction
  // returns one.
  const adjust = (adjustment_type: string, units: (typeof lost)[]) =>
    recordStockAdjustment(
      source,
      person.id,
    )(change({ product_id: phone, adjustment_type, quantity_change: 1, reason_code: '', notes: '', units }))
  await expect(adjust('theft', [])).rejects.toThrow('needs 1 serial numbers')
  await adjust('theft', [lost])
  expect([await whereabouts(), await stockOf(phone)]).toEqual([
    { A1: ['written_off', 'source'], A2: ['written_off', 'source'] },
    [0, 0],
  ])
  // The correction puts the written-off unit itself back in stock, and the quantity rises from 0
  // to 1 with it.
  await adjust('correction', [lost])
  expect([await whereabouts(), await stockOf(phone)]).toMatchObject([{ A2: ['in_stock', 'source'] }, [1, 0]])
})

it('takes waste off the shelf whatever its sign, once, and lets corrections alone add', async () => {
  const flour = await newProduct(10)
  const staff = await newPerson(backend, 'branch_user', { tenantId: tenant.id, branchId: source })
  core.backendClient = await clientFor(backend, staff)
  const record = recordStockAdjustment(source, staff.id)
  const entry = (adjustment_type: string, quantity_change: number) =>
    change({ product_id: flour, adjustment_type, quantity_change, reason_code: '', notes: '', units: [] })
  // One entry recorded twice carries one id, as a repeated attempt would: the second call succeeds
  // but takes nothing more.
  const waste = entry('waste', 2.5)
  await record(waste)
  await record(waste)
  await record(entry('spoilage', -0.5))
  await record(entry('correction', 1))
  // 10 - 2.5 - 0.5 + 1 = 8: the second waste entry doesn't count, and spoilage entered as -0.5
  // still takes 0.5 away.
  expect(await stockOf(flour)).toEqual([8, 0])
})
