/*
 * Runs the location functions against a test backend as a branch manager, in one story where each
 * part builds on the one before. Two locations are saved, transfers that the schema must refuse
 * are tried, then 10 of 24 pieces go from one location to the other by draft, sending and
 * receiving, and last a level is set.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import {
  createLocationTransfer,
  locationStockOf,
  locationTransferSchema,
  receiveLocationTransfer,
  saveLocation,
  sendLocationTransfer,
  setLevel,
  stockLocationsQuery,
} from './locations'

/**
 * vi.mock is lifted above the imports, so the object it hands out has to be made by vi.hoisted to
 * exist by then. The client is filled in once the tenant is known, before the first call that
 * needs it.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

const change = <Values extends object>(values: Values) => ({
  id: crypto.randomUUID(),
  isNew: true,
  values,
  changes: values,
  seen: {},
})

it('sells from one place at a time, and moves goods from one to the other', async () => {
  const tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  const place = { tenantId: tenant.id, branchId: tenant.branchId }
  const location = (name: string, uses: { is_default_sales?: boolean; is_default_grv?: boolean }) =>
    saveLocation(place)(
      change({ name, code: null, kind: 'bar', is_default_sales: false, is_default_grv: false, ...uses }),
    )
  const store = await location('Store', { is_default_sales: true, is_default_grv: true })
  // Store was the default for sales until now. The use moves to Front, and Store keeps only GRV.
  const front = await location('Front', { is_default_sales: true })
  const uses = (await stockLocationsQuery(place.branchId).queryFn()).map((each) => [
    each.name,
    each.is_default_sales,
    each.is_default_grv,
  ])
  expect(uses).toEqual([
    ['Front', true, false],
    ['Store', false, true],
  ])

  const { rows } = await backend.context.db.query<{ id: string }>(
    `with made as (insert into products (customer_id, name, sku) values ($1, 'Cola', 'C') returning id)
     insert into branch_stock (branch_id, product_id, quantity) select $2, id, 24 from made returning product_id as id`,
    [tenant.id, place.branchId],
  )
  const line = { id: crypto.randomUUID(), product_id: rows[0]!.id, qty_sent: 10 }
  // The second line has no product. It doesn't stop the transfer, and only the Cola moves.
  const transfer = {
    from_location_id: store.id,
    to_location_id: front.id,
    lines: [line, { ...line, id: crypto.randomUUID(), product_id: '' }],
  }
  const refused = [
    { ...transfer, to_location_id: store.id },
    { ...transfer, lines: [{ ...line, qty_sent: 0 }] },
    { ...transfer, lines: [] },
  ]
  expect(refused.map((each) => locationTransferSchema.safeParse(each).success)).toEqual([false, false, false])

  const draft = change(transfer)
  await createLocationTransfer(place, () => false)(draft)
  // Steps are refused out of turn: a draft can't be received before it is sent, and below, nothing
  // can be received twice.
  await expect(receiveLocationTransfer(draft.id)).rejects.toThrow('is draft already')
  await sendLocationTransfer(draft.id)
  await receiveLocationTransfer(draft.id)
  await expect(receiveLocationTransfer(draft.id)).rejects.toThrow('is received already')
  const held = async (id: string) => (await locationStockOf(id)()).data!
  // Of the 24 that the branch had, 10 are now at the front and 24 - 10 = 14 are left in the store.
  expect([await held(store.id), await held(front.id)]).toMatchObject([
    [{ product_name: 'Cola', qty_on_hand: 14 }],
    [{ qty_on_hand: 10, stock_level: 'in' }],
  ])
  await setLevel((await held(front.id))[0]!.id, 'min_level', 11)
  expect(await held(front.id)).toMatchObject([{ min_level: 11, stock_level: 'low' }])
})
