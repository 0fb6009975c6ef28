import { QueryClientProvider } from '@tanstack/react-query'
import { act, createEvent, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { queryClient } from '@/core/routes/queryClient'
import type { NewCartLine } from '@/sale/cart/cartLine'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { scan } from '@/testing/scanner'
import { cacheScanToSell } from '../catalogue/scanToSell'
import { ProductGrid, type ProductGridProps } from './ProductGrid'
import { type ProductBarcode, productBarcodes } from './productBarcodes'
import { SearchBox } from './SearchRow'
import { catalogueRow } from './testRows'
import { useScannerKeys } from './useScannerKeys'

vi.mock('@/device/terminalProxy', () => ({
  selectWithProxyFallback: vi.fn().mockRejectedValue(new Error('offline')),
}))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: null, session: null }) }))
vi.mock('@/terminal/session/posAudit')
vi.mock('../alertSounds')

const place = { tenantId: 'company', branchId: 'branch' }
const sauce = {
  id: 'sauce',
  name: 'Sauce',
  max_select: 1,
  items: [{ id: 'garlic', group_id: 'sauce', name: 'Garlic', price_adjustment: 5 }],
}
const burger = { modifier_groups: [sauce] as never, vat_type: 'standard' }
const catalogue = [
  catalogueRow('Bread', 16.99, { product: { vat_type: 'zero_rated', plu_code: '12', barcode: '6001' } }),
  catalogueRow('Burger', 85, { product: { ...burger, plu_code: '7' } }),
  catalogueRow('Cola', 10, { product: { plu_code: '123', barcode: '6002' } }),
]

const added = vi.fn<(line: NewCartLine) => void>()
const allow = vi.fn<ProductGridProps['allowWithoutScan']>()
const scanned = vi.fn<(code: string) => void>()

function Till({ products }: { products: CatalogueRow[] }) {
  const [search, setSearch] = useState('')
  useScannerKeys(scanned)
  return (
    <ProductGrid
      {...place}
      products={products}
      catalogProducts={catalogue}
      categoryColors={{}}
      searchQuery={search}
      onSearchChange={setSearch}
      onAddToCart={added}
      allowWithoutScan={allow}
      sortMode="manual"
    />
  )
}

const till = (products: CatalogueRow[]) => (
  <QueryClientProvider client={queryClient}>
    <Till products={products} />
  </QueryClientProvider>
)
const open = (products = catalogue) => render(till(products))
const tile = (name: string) => screen.getByTitle(name)
const lines = () => added.mock.calls.map(([line]) => line)

beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  queryClient.clear()
  const sixPack = { barcode: '6006', product_id: 'Cola', pack_qty: 6 } as ProductBarcode
  queryClient.setQueryData(productBarcodes(place).queryKey, [sixPack])
  queryClient.setQueryData(['pos-product-units'], [])
})

it('adds a plain product at once, with its price and its VAT', async () => {
  open()
  await userEvent.click(tile('Bread'))
  expect(lines()).toMatchObject([{ productId: 'Bread', price: 16.99, vatType: 'zero_rated' }])
})

it('asks for modifiers and charges them', async () => {
  open()
  await userEvent.click(tile('Burger'))
  expect(lines()).toEqual([])
  await userEvent.click(await screen.findByRole('button', { name: /Garlic/ }))
  await userEvent.click(screen.getByRole('button', { name: 'Add to Order' }))
  expect(lines()).toMatchObject([{ productId: 'Burger', price: 90, modifiers: [{ name: 'Garlic' }] }])
  expect(screen.queryByRole('dialog')).toBeNull()
})

it('asks for the unit first, and goes on to the modifiers of the pack', async () => {
  const pair = { id: 'pair', product_id: 'Burger', unit_name: 'Pair', quantity_per_unit: 2, sell_price: 160 }
  queryClient.setQueryData(['pos-product-units'], [pair])
  open()
  await userEvent.click(tile('Burger'))
  expect(await screen.findByRole('button', { name: /^Each/ })).toBeVisible()
  await userEvent.click(screen.getByRole('button', { name: /Pair/ }))
  await userEvent.click(await screen.findByRole('button', { name: /Garlic/ }))
  await userEvent.click(screen.getByRole('button', { name: 'Add to Order' }))
  expect(lines()).toMatchObject([{ name: 'Burger (Pair)', price: 165, unitId: 'pair', stockMultiplier: 2 }])
})

it('sells by the whole PLU, also what is not in view', async () => {
  open(catalogue.slice(0, 1))
  const plu = screen.getByLabelText('PLU number')
  await userEvent.type(plu, '1{Enter}')
  expect(lines()).toEqual([])
  await userEvent.type(plu, '23 {Enter}')
  expect(lines()).toMatchObject([{ productId: 'Cola' }])
  expect(plu).toHaveValue('')
})

it('does not sell what a search has put under a finger that was on its way', async () => {
  const { rerender } = open()
  const bread = tile('Bread')
  const user = userEvent.setup()
  await user.pointer({ keys: '[MouseLeft>]', target: bread })
  rerender(till(catalogue.slice(2)))
  expect(bread).toHaveAttribute('title', 'Cola')
  await user.pointer({ keys: '[/MouseLeft]', target: bread })
  expect(lines()).toEqual([])
  await user.click(bread)
  expect(lines()).toMatchObject([{ productId: 'Cola' }])
})

function Search({ isWithDepartments }: { isWithDepartments: boolean }) {
  const [value, find] = useState('')
  return <SearchBox key={String(isWithDepartments)} value={value} onChange={find} />
}

it('goes on in the next search with what was typed when the departments came', async () => {
  const { rerender } = render(<Search isWithDepartments={false} />)
  await userEvent.type(screen.getByRole('searchbox'), 'br')
  rerender(<Search isWithDepartments />)
  await userEvent.keyboard('ead')
  expect(screen.getByRole('searchbox')).toHaveValue('bread')
})

it('searches when the typing pauses, and at once on Enter', async () => {
  const find = vi.fn()
  render(<SearchBox value="" onChange={find} />)
  const field = screen.getByRole('searchbox')
  await userEvent.type(field, 'col')
  expect(find).not.toHaveBeenCalled()
  await waitFor(() => expect(find).toHaveBeenCalledExactlyOnceWith('col'))
  await userEvent.type(field, 'br{Enter}')
  expect(find).toHaveBeenLastCalledWith('br')
})

it.each([
  ['PLU number', '7{Enter}'],
  ['Search products', 'burger{Enter}{Enter}'],
])('takes the Enter after %s for no choice in the dialog that it opens', async (field, typed) => {
  open(catalogue.slice(1, 2))
  await userEvent.type(screen.getByLabelText(field), typed)
  await userEvent.click(await screen.findByRole('button', { name: 'Add to Order' }))
  expect(lines()).toMatchObject([{ productId: 'Burger', price: 85 }])
})

it('sells by Enter what the search shows, if it is the only thing', async () => {
  const { rerender } = open()
  const search = screen.getByRole('searchbox')
  await userEvent.type(search, 'co{Enter}{Enter}')
  expect(lines()).toEqual([])
  rerender(till(catalogue.slice(2)))
  await userEvent.type(search, 'la{Enter}')
  expect(lines()).toEqual([])
  await userEvent.type(search, '{Enter}')
  expect(lines()).toMatchObject([{ productId: 'Cola' }])
})

it('counts the pause from the key, however late a slow till comes to draw it', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const find = vi.fn()
  render(<SearchBox value="" onChange={find} />)
  const field = screen.getByRole('searchbox')
  const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms))
  const type = (text: string, drawnAfterMs: number) => {
    const key = createEvent.keyDown(field)
    Object.defineProperty(key, 'timeStamp', { value: performance.now() })
    wait(drawnAfterMs)
    fireEvent(field, key)
    fireEvent.change(field, { target: { value: text } })
  }
  // An event of the very first moment counts as one without a time.
  wait(1)
  type('c', 150)
  wait(29)
  type('co', 0)
  wait(179)
  expect(find).not.toHaveBeenCalled()
  wait(1)
  expect(find).toHaveBeenCalledExactlyOnceWith('co')
  // Pasted, and so without a key.
  fireEvent.change(field, { target: { value: 'cola' } })
  wait(179)
  expect(find).toHaveBeenCalledOnce()
  type('col', 150)
  wait(30)
  expect(find).toHaveBeenLastCalledWith('col')
})

describe('a scanner', () => {
  it('sells what it has read, not the tile that has the focus', async () => {
    open()
    tile('Bread').focus()
    await userEvent.keyboard('6002{Enter}')
    expect(scanned).toHaveBeenCalledExactlyOnceWith('6002')
    expect(lines()).toEqual([])
    await userEvent.keyboard('{Enter}')
    expect(lines()).toMatchObject([{ productId: 'Bread' }])
  })

  it('leaves the search as it was', async () => {
    open()
    const search = screen.getByRole('searchbox')
    await userEvent.type(search, 'col')
    await scan('6001000000002')
    expect(scanned).toHaveBeenCalledExactlyOnceWith('6001000000002')
    const voucher = '{"t":"kv","c":"K7XQ2M9P"}'
    await scan(voucher)
    expect(scanned).toHaveBeenLastCalledWith(voucher)
    expect(search).toHaveValue('col')
  })
})

describe('where every product must be scanned', () => {
  beforeEach(() => cacheScanToSell({ tenantId: 'company', enabled: true }))

  it('takes no other product for the one that was tapped', async () => {
    open()
    await userEvent.click(tile('Bread'))
    const field = await screen.findByLabelText('Barcode')
    await userEvent.type(field, '6002{Enter}')
    expect(screen.getByRole('alert')).toHaveTextContent('You scanned "Cola" but the till is selling "Bread"')
    await userEvent.type(field, '9999{Enter}')
    expect(screen.getByRole('alert')).toHaveTextContent('Barcode 9999 is not on "Bread"')
    expect(lines()).toEqual([])
    await userEvent.type(field, '60 01{Enter}')
    expect(lines()).toMatchObject([{ productId: 'Bread' }])
  })

  it('charges the pack that was scanned', async () => {
    open()
    await userEvent.type(screen.getByLabelText('Scan an item'), '6006{Enter}')
    await waitFor(() => expect(lines()).toMatchObject([{ productId: 'Cola', price: 60, stockMultiplier: 6 }]))
    await userEvent.type(screen.getByLabelText('Scan an item'), '1111{Enter}')
    expect(await screen.findByText('No product found for barcode 1111.')).toBeVisible()
  })

  it('sells without a scan only what somebody has allowed', async () => {
    open()
    await userEvent.click(tile('Bread'))
    allow.mockResolvedValueOnce(null)
    await userEvent.click(await screen.findByRole('button', { name: 'Sell without scan' }))
    expect(allow).toHaveBeenCalledExactlyOnceWith('Bread')
    expect(lines()).toEqual([])
    allow.mockResolvedValueOnce({ method: 'manager_pin' })
    await userEvent.click(await screen.findByRole('button', { name: 'Sell without scan' }))
    expect(lines()).toMatchObject([{ productId: 'Bread' }])
  })
})
