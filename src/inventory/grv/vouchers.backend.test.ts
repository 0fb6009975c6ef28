import { afterAll, expect, it, vi } from 'vitest'
import type { ActionFields } from '@/device/terminalProxy'
import { toForm } from '@/ui/record/formValues'
import { insert } from '../../../backend/schema/openSchema'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { askAtDesk } from '../easy-grv/deliveryDesk'
import { readVoucher, saveVoucher, type VoucherValues, voucherSchema } from './vouchers'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

/** All that a till may say of a line: a field that it learns must outlive a save in the office. */
const LINE: Required<Omit<ActionFields<'save_goods_in'>['lines'][number], 'id' | 'productId'>> = {
  ...{ name: 'Cola', quantity: 24, unitCost: 7.5, packQuantity: 24, quantityOrdered: 48, freeQty: 2 },
  ...{ discountPercent: 5, tradeDisc: 1, rebateDisc: 2, otherDisc: 3, taxCode: 'Zero', vatRate: 0 },
  note: 'Read from a photo',
}

it('keeps what a till has captured of a delivery when the office corrects the draft', async () => {
  const { id: tenant_id, branchId, people } = await newTenant(backend)
  core.backendClient = await clientFor(backend, people.customer_admin)
  const supplierId = await insert(backend.context.db, 'fin_suppliers', { tenant_id, name: 'Bakery' })
  const id = crypto.randomUUID()
  const delivery = { id, number: 'GRV-1', supplierId, reference: 'INV 7', receivedDate: '2027-01-02' }
  await askAtDesk({ branchId, staffId: null }, 'save_goods_in', {
    ...delivery,
    freightAmount: 50,
    lines: [LINE],
  })
  const captured = (await readVoucher(id))!

  const values = { ...toForm(voucherSchema, captured), received_date: '2027-01-02', notes: 'Two boxes' }
  await saveVoucher(captured)({ id, isNew: false, values: values as VoucherValues, changes: {}, seen: {} })
  expect(await readVoucher(id)).toEqual({
    ...captured,
    notes: 'Two boxes',
    updated_at: expect.any(String),
    lines: captured.lines.map((line) => ({ ...line, created_at: expect.any(String) })),
  })
})
