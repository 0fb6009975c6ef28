import { beforeEach, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/routes/queryClient'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { scannedLine } from './catalogueLine'
import { findByBarcode } from './findByBarcode'
import { keptBarcodes, type ProductBarcode } from './productBarcodes'
import { catalogueRow } from './testRows'

vi.mock('@/device/terminalProxy')

const place = { tenantId: 'company', branchId: 'branch' }
const code = (barcode: string, product_id: string, pack_qty: number | null) =>
  ({ barcode, product_id, pack_qty }) as ProductBarcode

const large = { id: 'large', variant_name: 'Large', barcode: '7003', price_adjustment: 5 }
const catalogue = [
  catalogueRow('Cola', 10, { product: { barcode: '7001', vat_type: 'standard' } }),
  catalogueRow('Milk', 18.99, { product: { barcode: ' 7002 ', vat_type: 'zero_rated' } }),
  catalogueRow('T-shirt', 25, { product: { variants: [large as never], tracking_mode: 'serial' } }),
]
const scan = async (text: string) => {
  const match = await findByBarcode(catalogue, place, text)
  return match && scannedLine(match)
}

/** Of a unit, which has a price of its own or none. */
const unitCode = (barcode: string, sell_price: number | null): ProductBarcode => ({
  ...code(barcode, 'Cola', 24),
  unit: { id: 'case', unit_name: 'Case', product_id: 'Cola', quantity_per_unit: 24, sell_price } as never,
})

beforeEach(() => {
  queryClient.clear()
  vi.mocked(selectWithProxyFallback).mockReset().mockRejectedValue(new Error('offline'))
  const onDevice = [code('7006', 'Cola', 6), code('70 07', 'Milk', null), code('7008', 'Gone', 1)]
  onDevice.push(unitCode('7030', 199), unitCode('7031', null))
  queryClient.setQueryData(keptBarcodes(place).queryKey, onDevice)
})

it.each([
  ['7001', { productId: 'Cola', name: 'Cola', price: 10, vatType: 'standard', barcode: '7001' }],
  // Typed in groups of digits, and stored with blanks around it.
  ['70 02', { productId: 'Milk', price: 18.99, vatType: 'zero_rated', barcode: '7002' }],
  ['7006', { productId: 'Cola', name: 'Cola', price: 60, stockMultiplier: 6, barcode: '7006' }],
  ['7007', { productId: 'Milk', price: 18.99 }],
  ['7030', { name: 'Cola (Case)', price: 199, unitId: 'case', stockMultiplier: 24, barcode: '7030' }],
  ['7031', { name: 'Cola (Case)', price: 240 }],
  [
    '7003',
    {
      productId: 'T-shirt',
      name: 'T-shirt (Large)',
      price: 30,
      variantId: 'large',
      variantAdjustment: 5,
      trackingMode: 'serial',
    },
  ],
  // A leading zero makes another code, and a product that the branch doesn't sell has no price here.
  ['07001', null],
  ['7008', null],
])('finds %s without a line', async (text, line) => {
  const found = await scan(text)
  if (line) expect(found).toMatchObject(line)
  else expect(found).toBeNull()
})

it('asks the backend for a code that the device does not know, once for all scans of a minute', async () => {
  vi.mocked(selectWithProxyFallback).mockImplementation(
    async (table) => (table === 'product_barcodes' ? [code('7024', 'Cola', 24)] : []) as never,
  )
  expect(await scan('7024')).toMatchObject({ price: 240, stockMultiplier: 24 })
  expect(await scan('9999')).toBeNull()
  expect(vi.mocked(selectWithProxyFallback).mock.calls.map(([table]) => table)).toEqual([
    'product_barcodes',
    'product_units',
  ])
})
