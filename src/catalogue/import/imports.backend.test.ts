import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { newId } from '@/shared/ids'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { listProducts } from '../products/products'
import { BULK_FIELDS, bulkPayload, previewBulkImport } from './bulkImport'
import { autoMapImportHeaders, validateImportRows } from './columns'
import { readCsvFile } from './csvFile'
import { countsOf } from './ImportResult'
import {
  checkImportCollisions,
  commitImportBatch,
  type ImportDecision,
  type ImportPlan,
  importFigures,
  readImportFaults,
  rollBackImport,
} from './importBatches'
import { CSV_IMPORT_ENTITIES, type ImportEntity } from './importEntities'

const office = vi.hoisted(() => ({ client: null as unknown as Client }))
vi.mock('@/core/backendClient', () => ({
  get backendClient() {
    return office.client
  },
}))

let backend: Backend
let tenant: Tenant
let person: Person

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  await signIn(tenant.people.customer_admin)
})

const sql = async <Found>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Found>(text, params)).rows
const signIn = async (who: Person) => {
  person = who
  office.client = await clientFor(backend, who)
}

const fileOf = (content: BlobPart, name = 'products.csv') => readCsvFile(new File([content], name))

/** The file as far as its preview. */
async function preview(
  entity: ImportEntity,
  content: BlobPart,
  decision: ImportDecision = 'overwrite',
): Promise<ImportPlan> {
  const file = await fileOf(content)
  const { fields, needsBranch } = CSV_IMPORT_ENTITIES[entity]
  const target = { entity, tenantId: tenant.id, branchId: needsBranch ? tenant.branchId : null }
  const rows = await validateImportRows(file, autoMapImportHeaders(file.headers, fields), fields)
  const checked = await checkImportCollisions(target, rows, decision)
  return {
    ...target,
    id: newId(),
    userId: person.id,
    fileName: file.name,
    rows: checked,
  }
}

const commit = async (plan: ImportPlan) => countsOf(await commitImportBatch(plan, () => {}))

const productsNow = () =>
  sql<Record<string, unknown>>(
    `select sku, name, category, retail_incl, base_price, cost_excl, barcode, is_active, legacy_id, import_batch_id
     from products where customer_id = $1 order by sku`,
    tenant.id,
  )

const HEADERS = 'Legacy ID;SKU;Name;Base price incl VAT;Barcode'
const line = (at: number, price = '12,50') => `L${at};S${at};Café ${at};${price};${6_001_000_000_000 + at}`

/** What `addKnown` has put there comes first in the file. */
const KNOWN = 60
const addKnown = () =>
  sql(
    `insert into products (customer_id, sku, name, retail_incl, cost_excl)
     select $1, 'S' || at, 'Old ' || at, 10, 4 from generate_series(1, ${KNOWN}) at`,
    tenant.id,
  )

it('comes to what the preview said, also after a cut line, and can be taken back', {
  timeout: 60_000,
}, async () => {
  await addKnown()
  await sql(
    `insert into branch_products (branch_id, product_id, price)
     select $1, id, case sku when 'S3' then 15 else 10 end from products where customer_id = $2`,
    tenant.branchId,
    tenant.id,
  )
  const listed = async () =>
    (
      await sql<{ price: number }>(
        `select l.price from branch_products l join products p on p.id = product_id
         where p.customer_id = $1 and sku in ('S1', 'S3') order by sku`,
        tenant.id,
      )
    ).map(({ price }) => price)
  const before = await productsNow()
  const faults = [
    line(9001, 'Free'),
    line(9002, '-5,00'),
    line(1),
    'L9003;S9003;Far too long;9,00;6,00123E+12',
    ';;;;',
  ]
  const lines = Array.from({ length: 1100 }, (_, at) => line(at + 1))
  const plan = await preview('products', [HEADERS, ...lines, ...faults, line(2000)].join('\r\n'))
  const figures = importFigures(plan.rows)
  expect(figures).toEqual({ create: 1041, update: KNOWN, skip: 0, invalid: 5 })

  // What gets lost is a request on its way, or its answer. Each try comes one step further.
  const { fetch } = globalThis
  for (const [attempt, cut] of [1, 1, 3, 3, 3, 4, 3, 4].entries()) {
    let request = 0
    vi.stubGlobal('fetch', async (...args: Parameters<typeof fetch>) => {
      request += 1
      const answer = request < cut || attempt % 2 ? await fetch(...args) : null
      if (answer && request !== cut) return answer
      throw new TypeError('Failed to fetch')
    })
    await expect(commit(plan)).rejects.toThrow('Failed to fetch')
  }
  vi.unstubAllGlobals()
  expect(await commit(plan)).toEqual({ created: 1041, updated: KNOWN, skipped: 0, errors: 0, invalid: 5 })
  expect(await productsNow()).toHaveLength(KNOWN + 1041)
  // The third has a price of its own there.
  expect(await listed()).toEqual([12.5, 15])
  const [first] = await productsNow()
  expect(first).toMatchObject({ name: 'Café 1', retail_incl: 12.5, base_price: 10.87, cost_excl: 4 })
  expect((await readImportFaults(plan.id)).map(({ errors }) => errors[0])).toEqual([
    'base_price_incl_vat: not a number ("Free")',
    'base_price_incl_vat: below 0 ("-5,00")',
    'sku: the same as in row 2 ("S1")',
    'barcode: cut short by the spreadsheet ("6,00123E+12")',
    'Missing required: legacy_id',
  ])

  const made = await sql<{ id: string }>(
    'select id from products where import_batch_id = $1 and sku not in (select sku from products where cost_excl = 4)',
    plan.id,
  )
  await listProducts(
    made.map(({ id }) => id),
    [tenant.branchId],
  )
  await sql(`update products set name = 'Renamed' where customer_id = $1 and sku = 'S2'`, tenant.id)
  await sql(
    `with sale as (insert into sales (branch_id, total_amount) values ($1, 12.5) returning id)
     insert into sale_items (sale_id, product_id, quantity, unit_price, subtotal)
     select sale.id, products.id, 1, 12.5, 12.5 from sale, products where customer_id = $2 and sku = 'S1000'`,
    tenant.branchId,
    tenant.id,
  )
  await expect(rollBackImport(plan)).rejects.toMatchObject({ code: '42501' })
  await signIn(await newPerson(backend, 'global_admin'))
  expect(await rollBackImport(plan)).toEqual(['Café 1000'])
  expect(await listed()).toEqual([10, 15])
  const after = await productsNow()
  expect(after.filter(({ sku }) => sku !== 'S1000')).toEqual(
    before.map((product) => (product.sku === 'S2' ? { ...product, name: 'Renamed' } : product)),
  )
  expect(after.find(({ sku }) => sku === 'S1000')).toMatchObject({ is_active: false })
})

it('makes each product once when two people import one file at the same time', async () => {
  await addKnown()
  const file = [HEADERS, ...Array.from({ length: 700 }, (_, at) => line(at + 1))].join('\n')
  const plans = await Promise.all([preview('products', file), preview('products', file)])
  const results = await Promise.all(plans.map(commit))
  expect(results[0]!.created + results[1]!.created).toBe(700 - KNOWN)
  expect(
    results.map(({ created, skipped, updated, errors }) => [created + skipped, updated, errors]),
  ).toEqual([
    [700 - KNOWN, KNOWN, 0],
    [700 - KNOWN, KNOWN, 0],
  ])
  expect(await productsNow()).toHaveLength(700)
})

it('says before the import what the backend would refuse, and goes on around what it refuses all the same', async () => {
  await addKnown()
  await sql(
    `update products set barcode = right(sku, 1) || '77' where customer_id = $1 and sku in ('S5', 'S6')`,
    tenant.id,
  )
  const file = [HEADERS, 'L1;S5;Own code;1;577', 'L2;NEW;Taken code;1;677', line(300), line(301)].join('\n')
  const copy = await preview('products', file, 'create_new')
  expect(importFigures(copy.rows)).toEqual({ create: 3, update: 0, skip: 0, invalid: 1 })
  await sql(
    `insert into products (customer_id, sku, name, barcode) values ($1, 'LATE', 'Late', '6001000000300')`,
    tenant.id,
  )
  expect(await commit(copy)).toMatchObject({ created: 2, errors: 1, invalid: 1 })
  expect((await readImportFaults(copy.id)).map(({ errors }) => errors[0])).toEqual([
    'Barcode already assigned to "Old 6" (S6)',
    'Barcode already assigned to "Late" (LATE).',
  ])
  // The copy exists by now, and can't be made again.
  expect(importFigures((await preview('products', file, 'create_new')).rows)).toMatchObject({ invalid: 3 })
})

const sample = (entity: ImportEntity) =>
  readFileSync(`public${CSV_IMPORT_ENTITIES[entity].samplePath}`, 'utf8')

it('brings in the samples whole, a second time adds only categories, and takes all of it back', async () => {
  const plans: ImportPlan[] = []
  const run = async (entity: ImportEntity) => {
    const plan = await preview(entity, sample(entity))
    plans.push(plan)
    const { create, update, skip, invalid } = importFigures(plan.rows)
    const { created, updated, skipped, errors } = await commit(plan)
    expect([created, updated, skipped, errors, invalid]).toEqual([create, update, skip, 0, 0])
    return [created, updated, skipped]
  }
  const entities = ['categories', 'products', 'patrons', 'sales', 'sale_items', 'barcodes'] as const
  const first: number[][] = []
  for (const entity of entities) first.push(await run(entity))
  expect(first.map(([created]) => created)).toEqual([5, 8, 4, 12, 24, 3])
  const [wrong] = await sql<{ count: number }>(
    `select count(*)::integer from sales s where branch_id = $1 and total_amount <> (
       select sum(subtotal) from sale_items i where sale_id = s.id and product_id is not null)`,
    tenant.branchId,
  )
  expect(wrong).toEqual({ count: 0 })
  const [member] = await sql<object>(
    `select date_of_birth::text, loyalty_points from patrons where customer_id = $1 and name like 'Thandi%'`,
    tenant.id,
  )
  expect(member).toEqual({ date_of_birth: '1990-01-31', loyalty_points: 120 })

  const again: number[][] = []
  for (const entity of entities) again.push(await run(entity))
  expect(again).toEqual([
    [5, 0, 0],
    [0, 8, 0],
    [0, 4, 0],
    [0, 0, 12],
    [0, 0, 24],
    [0, 0, 3],
  ])

  await signIn(await newPerson(backend, 'global_admin'))
  for (const plan of plans.reverse()) expect(await rollBackImport(plan)).toEqual([])
  const left = await sql(
    `select from products where customer_id = $1 union all select from product_categories where customer_id = $1
     union all select from patrons where customer_id = $1 union all select from sales where branch_id = $2`,
    tenant.id,
    tenant.branchId,
  )
  expect(left).toEqual([])
})

it('finds a product by its SKU for the lines of old sales, where it was here before and was left as it is', async () => {
  await sql(`insert into products (customer_id, sku, name) values ($1, 'BUR-001', 'Our burger')`, tenant.id)
  for (const entity of ['products', 'sales'] as const)
    await commit(await preview(entity, sample(entity), 'skip'))
  const lines = await preview('sale_items', sample('sale_items'))
  expect(importFigures(lines.rows)).toEqual({ create: 24, update: 0, skip: 0, invalid: 0 })
})

it('takes nothing back from another company, whatever a manager has written down', async () => {
  const other = await newTenant(backend)
  const [theirs] = await sql<{ id: string }>(
    `insert into products (customer_id, sku, name) values ($1, 'X', 'Theirs') returning id`,
    other.id,
  )
  const forge = async (entity_type: string, record_id: string) => {
    const batch = { id: newId(), customer_id: tenant.id, entity_type, status: 'committed' }
    await office.client.from('csv_import_batches').insert(batch).throwOnError()
    await office.client
      .from('csv_import_staging')
      .insert({ batch_id: batch.id, row_number: 2, validation_status: 'created', record_id })
      .throwOnError()
    return batch
  }
  const forged = [await forge('products', theirs!.id), await forge('customers', other.id)]
  await signIn(await newPerson(backend, 'global_admin'))
  await rollBackImport(forged[0]!)
  await expect(rollBackImport(forged[1]!)).rejects.toThrow()
  expect(await sql('select is_active from products where id = $1', theirs!.id)).toEqual([{ is_active: true }])
})

it('keeps what the file doesn’t say of a member, and moves his points with a record', async () => {
  const [member] = await sql<{ id: string }>(
    `insert into patrons (customer_id, name, phone_number, email, loyalty_points) values
       ($1, 'Thandi', '+27825550101', 'thandi@example.co.za', 50) returning id`,
    tenant.id,
  )
  const file =
    'legacy_id,name,phone_number,email,loyalty_points\nC1,Thandi M,,THANDI@example.co.za,80\nC2,Sam,,,'
  const plan = await preview('patrons', file, 'skip')
  expect(await commit(plan)).toMatchObject({ created: 1, updated: 1 })
  const read = () => sql('select name, phone_number, loyalty_points from patrons where id = $1', member!.id)
  expect(await read()).toEqual([{ name: 'Thandi M', phone_number: '+27825550101', loyalty_points: 80 }])
  expect(
    await sql('select points_change from loyalty_transactions where patron_id = $1', member!.id),
  ).toEqual([{ points_change: 30 }])
  // Without a number he is known by that of the old system.
  expect(importFigures((await preview('patrons', file)).rows)).toMatchObject({ create: 0, update: 2 })
  await signIn(await newPerson(backend, 'global_admin'))
  expect(await rollBackImport(plan)).toEqual([])
  expect(await read()).toEqual([{ name: 'Thandi', phone_number: '+27825550101', loyalty_points: 50 }])
})

it('is for managers, and under a locked menu for head office', async () => {
  const file = `${HEADERS}\n${line(1)}`
  await signIn(tenant.people.cashier)
  await expect(commit(await preview('products', file))).rejects.toMatchObject({ code: '42501' })
  await signIn(tenant.people.branch_manager)
  expect(await commit(await preview('products', file))).toMatchObject({ created: 1 })
  await sql(`update customers set menu_control_level = 'franchisor' where id = $1`, tenant.id)
  const locked = await preview('products', `${HEADERS}\n${line(2)}`)
  await expect(commit(locked)).rejects.toMatchObject({ code: '42501' })
  await signIn(tenant.people.customer_admin)
  expect(await commit(locked)).toMatchObject({ created: 1 })
})

it('adds products in bulk at their price without VAT, and refuses known SKUs before', async () => {
  await addKnown()
  const file = await fileOf(
    'Name,SKU,Category,Base Price\n"Burger, cheese",B1,,100\nPie,S1,Food,10\n,X,,1\nTea,T1,,Free\nNone,N1,,',
  )
  const target = { entity: 'products' as const, tenantId: tenant.id, branchId: null }
  const rows = await previewBulkImport(target, file, autoMapImportHeaders(file.headers, BULK_FIELDS))
  expect(rows.map(({ errors }) => errors)).toEqual([
    [],
    ['SKU "S1" is already used by "Old 1"'],
    ['Missing name or SKU'],
    ['base_price: not a number ("Free")'],
    [],
  ])
  await commit({ ...target, id: newId(), userId: person.id, fileName: file.name, rows, payload: bulkPayload })
  expect((await productsNow())[0]).toMatchObject({
    ...{ sku: 'B1', name: 'Burger, cheese', category: 'General' },
    ...{ base_price: 100, retail_incl: 115 },
  })
})
