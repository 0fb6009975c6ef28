import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { expect, it, vi } from 'vitest'
import * as codes from './barcodeOwner'
import CaptureBarcodesPage from './CaptureBarcodes'

vi.mock('@/core/portal/PortalProvider', () => ({
  usePortalContext: () => ({ context: { tenantId: 'deli' } }),
}))
vi.mock('@/frame/navigation/useNavigation', () => ({ useTabLink: () => () => undefined }))
vi.mock('@/frame/permissions/useMayManage', () => ({ useMayManage: () => ({ mayManage: true }) }))
vi.mock('@/catalogue/productChoices', () => ({
  searchCompanyProducts: async () => [{ id: 'tea', name: 'Tea', sku: 'T1', category: null }],
}))
vi.mock('./barcodeOwner', async (original) => ({
  ...(await original<typeof codes>()),
  getBarcodeCoverage: async () => ({ total: 4, covered: 1, uncovered: 3, pct: 25 }),
  listProductBarcodes: async () => [],
  findBarcodeOwner: vi.fn(),
  addProductBarcode: vi.fn(),
}))

const cola = { barcodeId: null, productId: 'cola', productName: 'Cola', sku: 'C1' }
const field = () => screen.getByRole('textbox', { name: 'Barcode' })

function openPage() {
  render(
    <MemoryRouter>
      <QueryClientProvider client={new QueryClient()}>
        <CaptureBarcodesPage />
      </QueryClientProvider>
    </MemoryRouter>,
  )
  return userEvent.setup()
}

it('takes the next scan while the last one is still looked up, and keeps one that failed for another try', async () => {
  const answers: ((owner: typeof cola) => void)[] = []
  vi.mocked(codes.findBarcodeOwner).mockImplementation(() => new Promise((answer) => answers.push(answer)))
  const user = openPage()
  await user.keyboard('600 1{Enter}60')
  answers[0]!(cola)
  expect(await screen.findByText('Already known')).toBeVisible()
  await user.keyboard('02{Enter}')
  await waitFor(() => expect(answers).toHaveLength(2))
  answers[1]!(cola)
  expect(await screen.findByRole('cell', { name: '6002' })).toBeVisible()

  vi.mocked(codes.findBarcodeOwner).mockRejectedValue(new TypeError('Failed to fetch'))
  await user.keyboard('6003{Enter}')
  await waitFor(() => expect(field()).toHaveValue('6003'))
  await waitFor(() => expect((field() as HTMLInputElement).selectionStart).toBe(0))
  await user.keyboard('6004')
  expect(field()).toHaveValue('6004')
})

it('gives an unknown code to a product by the keyboard, and leaves all as it was when another has it', async () => {
  vi.mocked(codes.findBarcodeOwner).mockResolvedValue(null)
  vi.mocked(codes.addProductBarcode)
    .mockRejectedValueOnce(new codes.DuplicateBarcodeError(cola))
    .mockResolvedValueOnce({} as codes.ProductBarcode)
  const user = openPage()
  await user.keyboard('7001{Enter}')
  await user.type(await screen.findByRole('searchbox'), 'tea{Enter}')
  await user.click(await screen.findByRole('button', { name: 'Select Tea' }))
  const pack = screen.getByLabelText('Pack qty')
  // Whoever scans on stands in the wrong field.
  await user.type(pack, '6001234567890')
  expect(screen.getByRole('button', { name: 'Save barcode' })).toBeDisabled()
  await user.clear(pack)
  await user.type(pack, '2.5')
  await user.click(screen.getByRole('button', { name: 'Save barcode' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('Barcode already assigned to "Cola" (C1).')
  expect(field()).toHaveFocus()

  // The next code finds the product still chosen.
  await user.keyboard('7002{Enter}')
  expect(await screen.findByText('7002')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Save barcode' }))
  expect(await screen.findByText('Assigned')).toBeVisible()
  expect(codes.addProductBarcode).toHaveBeenLastCalledWith({
    tenantId: 'deli',
    productId: 'tea',
    barcode: '7002',
    packQty: 2.5,
    label: null,
  })
  expect(screen.queryByText('Unknown barcode')).toBeNull()
})
