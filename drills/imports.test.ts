/*
 * Races two offices of one company against each other through their own client code, then asks the
 * database what came of it. The first drill imports one product list from both at once; the second
 * gives one barcode to two products in randomly picked ways. Each drill makes its own company,
 * lets `openOffices` put both desks on lossy lines, and judges only after the devices have
 * settled.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { newId } from '@/shared/ids'
import {
  type Backend,
  newPerson,
  newTenant,
  startServerBackend,
  startTestBackend,
  type Tenant,
} from '../backend/testing'
import { lossyLine, type Office, openOffice } from './office'
import { type Random, randomFrom } from './random'
import { hushApplication, isLong, seedsToPlay } from './settings'

/*
 * Two people at their desks do the same at the same moment, on lines that lose requests. On a Postgres server
 * (`scripts/with-postgres.sh`) their transactions really meet.
 */
const SEEDS = seedsToPlay(1)
const ROWS = isLong ? 900 : 250
const CODES = isLong ? 40 : 10

let backend: Backend
beforeAll(async () => {
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
  hushApplication()
})
afterAll(() => backend.close())

const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

async function openOffices(tenant: Tenant, random: Random): Promise<[Office, Office]> {
  const other = await newPerson(backend, 'customer_admin', { tenantId: tenant.id })
  const one = await openOffice(backend, tenant, tenant.people.customer_admin)
  const offices: [Office, Office] = [one, await openOffice(backend, tenant, other)]
  // The lines turn lossy only once both offices are open, so opening them doesn't depend on
  // chance.
  for (const { device } of offices) device.line = lossyLine(random)
  return offices
}

const shuffled = <Item>(items: readonly Item[], random: Random) =>
  items
    .map((item) => ({ item, place: random.upTo(2 ** 31) }))
    .sort((one, other) => one.place - other.place)
    .map(({ item }) => item)

it.each(SEEDS)('a file that two people import at once is there once (seed %i)', async (seed) => {
  const random = randomFrom(seed)
  const tenant = await newTenant(backend)
  const known = random.upTo(ROWS / 2)
  // These products are there before the import, under the SKUs and barcodes of the first `known`
  // lines, so that part of the file overwrites and the rest creates.
  await rows(
    `insert into products (customer_id, sku, name, retail_incl, barcode)
     select $1, 'S' || n, 'Old', 1, '600' || n from generate_series(1, $2::int) n`,
    tenant.id,
    known,
  )
  const offices = await openOffices(tenant, random)
  // The fields stand in the order in which the query below joins them again: the first line is
  // `L0,S1,New 1,5.50,6001`.
  const lines = Array.from(
    { length: ROWS },
    (_, at) => `L${at},S${at + 1},New ${at + 1},${at + 5}.50,600${at + 1}`,
  )
  // One of them has sorted it otherwise.
  const batches = await Promise.all([
    offices[0].importProducts(lines),
    offices[1].importProducts(random.chance(0.5) ? lines : shuffled(lines, random)),
  ])
  for (const { device, tab } of offices) {
    await device.settle()
    tab.kill()
  }
  for (const batch of batches) {
    expect(batch).toMatchObject({ status: 'committed', failed_rows: 0, invalid_rows: 0 })
    expect(batch.committed_rows! + batch.skipped_rows!).toBe(ROWS)
  }
  // A row that one office has created must not count as created for the other too. With 250 rows
  // and 100 known, the two may create 90 and 60, or any other split that adds up to 150.
  const created = batches.map(({ committed_rows, overwritten_rows }) => committed_rows! - overwritten_rows!)
  expect(created[0]! + created[1]!).toBe(ROWS - known)
  const now = await rows<{ line: string }>(
    `select concat_ws(',', legacy_id, sku, name, retail_incl, barcode) as line from products where customer_id = $1`,
    tenant.id,
  )
  // Comparing the whole sorted lists finds a product that is doubled, missing or still called Old.
  expect(now.map(({ line }) => line).sort()).toEqual(lines.toSorted())
})

it.each(SEEDS)('a code that two people give to two products leads to one (seed %i)', async (seed) => {
  const random = randomFrom(seed)
  const tenant = await newTenant(backend)
  const offices = await openOffices(tenant, random)
  const products = await rows<{ id: string; sku: string }>(
    `insert into products (customer_id, sku, name, retail_incl)
     select $1, 'P' || n, 'P' || n, 10 from generate_series(1, 6) n returning id, sku`,
    tenant.id,
  )
  /** The ways to give one away, as their pages do it. */
  const roads: ((office: Office, product: (typeof products)[0], barcode: string) => Promise<unknown>)[] = [
    ({ tab }, { id }, barcode) => tab.addProductBarcode({ tenantId: tenant.id, productId: id, barcode }),
    async ({ tab }, { id }, barcode) =>
      tab.client.backendClient
        .from('product_variants')
        .insert({ product_id: id, variant_name: barcode, sku: newId(), barcode })
        .throwOnError(),
    async ({ importProducts }, { sku }, barcode) => {
      // A refused row shows as nothing committed, so the error is made here for `give` to report
      // it as on the other roads.
      const { committed_rows } = await importProducts([`${sku},${sku},${sku},10,${barcode}`])
      if (!committed_rows) throw new Error('refused')
    },
    ({ tab }, { id }, barcode) =>
      tab.createProduct(
        tenant.id,
        [],
      )({
        ...{ id: newId(), isNew: true, values: {} as never, seen: {} },
        changes: { name: `Copy of ${id}`, sku: newId(), retail_incl: 5, barcode } as never,
      }),
  ]
  for (let code = 0; code < CODES; code++) {
    const barcode = `6001${code}`
    // The two products differ in each round, or both offices would ask for the same and there
    // would be no contest.
    const [one, other] = shuffled(products, random)
    const give = (office: Office, product: (typeof products)[0]) => {
      const road = random.pick(roads)
      return office
        .run(() => road(office, product, barcode))
        .then(
          () => 'given' as const,
          (error: Error) => error.message,
        )
    }
    const told = await Promise.all([give(offices[0], one!), give(offices[1], other!)])
    for (const { device } of offices) await device.settle()
    // The owner may be a third product, since one road makes a copy that carries the code.
    // `distinct` counts products, not rows.
    const owners = await rows(
      'select distinct product_id from product_codes where customer_id = $1 and barcode = $2',
      tenant.id,
      barcode,
    )
    expect(owners.length, told.join('; ')).toBeLessThan(2)
    // Whoever is told `given` must be right: two of them against one owner fail, one against one
    // passes. None against one passes as well, so a road may report an error although its code was
    // stored.
    expect(told.filter((answer) => answer === 'given').length, told.join('; ')).toBeLessThanOrEqual(
      owners.length,
    )
  }
  for (const { tab } of offices) tab.kill()
})
