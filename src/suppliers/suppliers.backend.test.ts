/*
 * Checks the supplier code against a test backend that is started once for all tests here. The
 * setup makes a company with two branches, a book for each, and two people with different views of
 * them. The same expectations then run against both sources, the office's and the delivery desk's,
 * so that they can't drift apart. What one test writes stays in the database for the next; the
 * last test needs only the schemas.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { suppliersAtDesk } from '@/inventory/easy-grv/deliveryDesk'
import { insert, openBook } from '../../backend/schema/openSchema'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../backend/testing'
import {
  activeSuppliers,
  creditorSchema,
  newCreditorSchema,
  type SupplierSource,
  supplierSchema,
  suppliersOfBook,
  suppliersOfCompany,
} from './suppliers'

/**
 * Hoisted because `vi.mock` is moved above the imports and its factory needs this object by then.
 * The client is filled in later, and each test can exchange it by assigning `core.backendClient`.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())
const { db } = backend.context
const { id: tenantId, branchId, people } = await newTenant(backend)
const branch_id = await insert(db, 'branches', { customer_id: tenantId, name: 'Other', code: 'OTH' })
/**
 * Entered before the store's own book. `bookOfBuyer` has to pass it over because it belongs to
 * another branch, and not simply take the first book that it gets.
 */
const others = { customer_id: tenantId, name: 'Older, and of another store', scope_type: 'branch', branch_id }
await insert(db, 'accounting_books', others)
const bookId = await openBook(db, tenantId, branchId)

const buyer = await newPerson(backend, 'branch_user', { tenantId, branchId })
await insert(db, 'user_permissions', { user_id: buyer.id, permission: 'edit_goods_received' })
const clients = {
  buyer: await clientFor(backend, buyer),
  // He sees the other store's book too.
  owner: await clientFor(backend, people.customer_admin),
}
core.backendClient = clients.buyer

/**
 * Built from the schema's own keys, so a new column is covered without a change here. `email`
 * needs a real address instead, since "Some email" would be rejected.
 */
const filledIn = Object.fromEntries(Object.keys(supplierSchema.shape).map((name) => [name, `Some ${name}`]))
const office = suppliersOfCompany(tenantId, branchId)
const delivery = suppliersAtDesk({ branchId, staffId: null })

it.each<[string, keyof typeof clients, SupplierSource]>([
  ['with an order', 'buyer', office],
  ['with an order', 'owner', office],
  ['with a delivery', 'buyer', delivery],
])(
  "the store's books hold all that is written down %s by the %s, and the usual terms",
  async (_, who, source) => {
    core.backendClient = clients[who]
    // Blank terms are trimmed to nothing, and the schema then puts the usual ones in their place.
    const typed = { ...filledIn, email: 'orders@bakery.test', payment_terms: ' ' }
    const values = supplierSchema.parse(typed)
    const change = { id: crypto.randomUUID(), isNew: true, values, changes: values, seen: {} }
    const { id } = await source.create(change)
    const { data } = await suppliersOfBook(bookId)().eq('id', id).throwOnError()
    expect(data).toEqual([expect.objectContaining({ ...typed, payment_terms: '30 days' })])
    expect(await source.read()).toContainEqual(expect.objectContaining({ id }))
    expect(await activeSuppliers(tenantId).queryFn()).toContainEqual(data[0])
  },
)

it('offers those first who got the last orders, however many went to one of them', async () => {
  const supplierOf = (name: string) => insert(db, 'fin_suppliers', { tenant_id: tenantId, name })
  const [bread, fish, before] = [
    await supplierOf('Bread'),
    await supplierOf('Fish'),
    await supplierOf('Before'),
  ]
  // Days 0 to 10 make eleven orders: Before on the 10th, Fish on the 11th, Bread from the 12th to
  // the 20th. The last ten orders are nine for Bread and one for Fish, so Before just misses out,
  // and Bread counts once.
  for (const [day, supplier_id] of [before, fish, ...Array(9).fill(bread)].entries()) {
    const created_at = `2027-01-${10 + day}`
    await insert(db, 'purchase_orders', { tenant_id: tenantId, branch_id: branchId, supplier_id, created_at })
  }
  for (const source of [office, delivery]) {
    const recent = (await source.read()).filter(({ is_recent }) => is_recent)
    expect(recent.map(({ name }) => name)).toEqual(['Bread', 'Fish'])
  }
})

it('asks for an address only where a new creditor is added', () => {
  // All details are empty except the name. The new creditor lacks all four parts of the address,
  // yet only the first, `address`, is reported.
  const bought = { ...Object.fromEntries(Object.keys(filledIn).map((name) => [name, ''])), name: 'Bakery' }
  const faultsOf = (schema: typeof supplierSchema, changes = {}) =>
    schema.safeParse({ ...bought, ...changes }).error?.issues.map(({ path }) => path[0])
  expect([supplierSchema, creditorSchema(), newCreditorSchema].map((schema) => faultsOf(schema))).toEqual([
    undefined,
    undefined,
    ['address'],
  ])
  // A stored e-mail is let through only if it is unchanged: "bakery" fails against the stored pair
  // of addresses, but passes where "bakery" itself is stored, which leaves just the fault in the
  // name.
  const wrong = { name: ' ', email: 'bakery' }
  expect(faultsOf(supplierSchema, wrong)).toEqual(['name', 'email'])
  expect(faultsOf(creditorSchema({ email: 'orders@a.test, pay@a.test' }), wrong)).toEqual(['name', 'email'])
  expect(faultsOf(creditorSchema({ email: 'bakery' }), wrong)).toEqual(['name'])
})
