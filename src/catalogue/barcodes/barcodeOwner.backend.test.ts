import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { removeOwnBarcode } from '../products/products'
import { addProductBarcode, DuplicateBarcodeError, findBarcodeOwner } from './barcodeOwner'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('gives a code to one product when two people capture it at the same moment, and tells the other whose it is', async () => {
  const tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  const { rows: products } = await backend.context.db.query<{ id: string; name: string }>(
    `insert into products (customer_id, name, sku)
     select $1, name, name from unnest('{Cola,Water}'::text[]) name returning id, name`,
    [tenant.id],
  )
  const captures = await Promise.allSettled(
    products.map(({ id }) => addProductBarcode({ tenantId: tenant.id, productId: id, barcode: '600 1' })),
  )
  const owner = await findBarcodeOwner(tenant.id, '6001')
  expect(captures.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
  const refusal = captures.find((capture) => capture.status === 'rejected')!.reason
  expect(refusal).toBeInstanceOf(DuplicateBarcodeError)
  expect(refusal.owner).toEqual(owner)
})

it('lets a product have the code that another was added with by mistake, once it is taken back', async () => {
  const tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  const { rows } = await backend.context.db.query<{ id: string; barcode: string | null }>(
    `insert into products (customer_id, name, sku, barcode)
     values ($1, 'Cola', 'C', '6002'), ($1, 'Water', 'W', null) returning id, barcode`,
    [tenant.id],
  )
  const [cola, water] = rows as [(typeof rows)[number], (typeof rows)[number]]
  const capture = () => addProductBarcode({ tenantId: tenant.id, productId: water.id, barcode: '6002' })
  await expect(capture()).rejects.toThrow(DuplicateBarcodeError)
  await removeOwnBarcode(cola)
  await capture()
  expect(await findBarcodeOwner(tenant.id, '6002')).toMatchObject({ productName: 'Water' })
})
