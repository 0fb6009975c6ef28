/*
 * Checks which writes to a company's menu are refused while its head office controls it, and for
 * whom. The setup locks the menu and prepares a product, its listing in a branch and an import;
 * the test then lets four people try the same table of writes through their own clients. What
 * decides is whether a person is assigned to the whole company, not the name of his role.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../testing'

let backend: Backend
let tenant: Tenant
let pie: string
let batch: string

beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  // Locks the menu and adds the product in one statement.
  const { rows } = await backend.context.db.query<{ id: string }>(
    `with locked as (update customers set menu_control_level = 'franchisor' where id = $1)
     insert into products (customer_id, name, sku, retail_incl) values ($1, 'Pie', 'PIE', 50) returning id`,
    [tenant.id],
  )
  pie = rows[0]!.id
  // Lists the product in the branch, so that the writes to a branch's price and the removal of the
  // listing have a row to hit.
  await backend.context.db.query(
    'insert into branch_products (branch_id, product_id, price) values ($1, $2, 50)',
    [tenant.branchId, pie],
  )
  // Prepares an import with one staged row through the database itself, not through one of the
  // people's clients. Its batch id comes back by way of that row.
  const { rows: batches } = await backend.context.db.query<{ id: string }>(
    `with batch as (
       insert into csv_import_batches (customer_id, entity_type, status) values ($1, 'products', 'validated') returning id)
     insert into csv_import_staging (batch_id, row_number, mapped_payload) select id, 1, '{"sku": "PIE"}' from batch
     returning batch_id as id`,
    [tenant.id],
  )
  batch = batches[0]!.id
})
afterAll(() => backend.close())

/**
 * The flag says whether the write stays open to people outside head office: costs and products
 * from a delivery do, prices and the structure of the menu don't. Every person runs all of them,
 * so SKUs that would clash are random. Removing the listing comes last because an earlier write
 * changes its price.
 */
const writes: [
  what: string,
  isOpen: boolean,
  (client: Client) => PromiseLike<{ error: { message: string } | null }>,
][] = [
  [
    'a price',
    false,
    (client) => client.from('products').update({ retail_incl: 55 }).eq('id', pie).select('id'),
  ],
  [
    'its cost',
    true,
    (client) => client.from('products').update({ cost_excl: 12 }).eq('id', pie).select('id'),
  ],
  [
    'a branch’s price',
    false,
    (client) => client.from('branch_products').update({ price: 60 }).eq('product_id', pie).select('id'),
  ],
  [
    'a department',
    false,
    (client) => client.from('department_groups').insert({ tenant_id: tenant.id, name: 'Bakery' }),
  ],
  [
    'a variant',
    false,
    (client) => client.from('product_variants').insert({ product_id: pie, variant_name: 'Large', sku: 'L' }),
  ],
  [
    'a six-pack',
    false,
    (client) => client.from('product_units').insert({ product_id: pie, unit_name: '6', sell_price: 1 }),
  ],
  [
    'a product with a price',
    false,
    (client) =>
      client
        .from('products')
        .insert({ customer_id: tenant.id, name: 'Tart', sku: `T${Math.random()}`, retail_incl: 20 }),
  ],
  [
    'a product from a delivery',
    true,
    (client) =>
      client.from('products').insert({
        customer_id: tenant.id,
        name: 'Flour',
        sku: `QA-${Math.random()}`,
        base_price: 8,
        cost_excl: 8,
      }),
  ],
  [
    'a price into an import of head office',
    false,
    (client) =>
      client
        .from('csv_import_staging')
        .update({ mapped_payload: { sku: 'PIE', retail_incl: Math.random() } })
        .eq('batch_id', batch)
        .select('id'),
  ],
  [
    'another state of that import',
    false,
    (client) =>
      client
        .from('csv_import_batches')
        .update({ file_name: `${Math.random()}.csv` })
        .eq('id', batch)
        .select('id'),
  ],
  [
    'no listing any more',
    false,
    (client) => client.from('branch_products').delete().eq('product_id', pie).select('id'),
  ],
]

test('leaves a locked menu to who works for the whole company, whatever he is called', async () => {
  // The two who are bound to a branch come first, while the listing still exists; the regional
  // manager is the first who may remove it. The administrator of a branch shows that the role
  // alone opens nothing.
  const people = {
    'a branch manager': tenant.people.branch_manager,
    'the administrator of a branch': await newPerson(backend, 'customer_admin', {
      tenantId: tenant.id,
      branchId: tenant.branchId,
    }),
    'a regional manager': await newPerson(backend, 'regional_manager', { tenantId: tenant.id }),
    'the owner': tenant.people.customer_admin,
  }
  // All four get the permission to manage products, so that a refusal can come only from the lock.
  await backend.context.db.query(
    `insert into user_permissions (user_id, permission, customer_id) select id, 'manage_products', $2 from unnest($1::uuid[]) id`,
    [Object.values(people).map(({ id }) => id), tenant.id],
  )
  for (const [who, person] of Object.entries(people)) {
    const client = await clientFor(backend, person)
    const isHeadOffice = ['a regional manager', 'the owner'].includes(who)
    // The function that reports the lock has to agree with what the writes below are allowed to
    // do.
    const { data } = await client.rpc('menu_lock', { _customer_id: tenant.id }).single()
    expect(data, who).toEqual({ control_level: 'franchisor', is_head_office: isHeadOffice })
    for (const [what, isOpen, write] of writes) {
      const { error } = await write(client)
      // A write that is allowed has no error and so no message. A refused one must fail with
      // exactly this text, which rules out a failure for another reason.
      const said = isOpen || isHeadOffice ? undefined : 'Menu locked by Head Office — view only'
      expect(error?.message, `${who} writes ${what}`).toBe(said)
    }
  }
})
