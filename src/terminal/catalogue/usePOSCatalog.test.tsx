/*
 * Runs the till's catalogue hook against an IndexedDB held in memory and a backend whose answer
 * each test decides, then checks the filter, sort and department functions on rows built by hand.
 * Most hook tests store rows for a branch, open a till and wait while the stored rows and the
 * backend's answer reach the screen. The database isn't emptied between tests: a new branch id
 * keeps their rows apart. What was stored is read back through a freshly loaded module, as after a
 * restart.
 */
import 'fake-indexeddb/auto'
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { newId } from '@/shared/ids'
import { type CatalogueRow, NothingListedError } from './catalogueRows'
import { type Department, filterCatalogue, sortCatalogue, withDescendants } from './catalogueView'
import { fetchCatalogue } from './fetchCatalogue'
import { keepTilesFor } from './steadyTiles'
import { storeCatalogue } from './storedCatalogue'
import { usePOSCatalog } from './usePOSCatalog'

// Vitest lifts these calls above the imports, so the hook is loaded with the doubles although they
// stand below it.
vi.mock('@/core/backendClient', () => ({}))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ session: { access_token: 'token' } }) }))
vi.mock('@/core/connectivity/useOnline', () => ({ useOnline: () => true }))
vi.mock('./fetchCatalogue', () => ({ fetchCatalogue: vi.fn() }))
// Without departments there is no department navigation, so what the hook shows here depends on
// the search and the sort order alone.
vi.mock('./readDepartments', () => ({ readDepartments: async () => [] }))

let branchId: string

/**
 * The name also serves as the product's id. Reads branchId when called, so it must run inside a
 * test, after beforeEach has set it. Fields in `more` replace the defaults, since they are spread
 * last.
 */
const row = (name: string, price = 10, more: Partial<CatalogueRow['product']> = {}) =>
  ({
    id: `listing-${name}`,
    branch_id: branchId,
    product_id: name,
    price,
    button_position: null,
    product: { id: name, name, barcode: null, category: null, display_order: null, variants: [], ...more },
  }) as unknown as CatalogueRow

/**
 * Clearing the module registry makes the import evaluate the module anew, so rows it held in
 * memory can't answer in place of the database.
 */
async function readAfterRestart() {
  vi.resetModules()
  return (await import('./storedCatalogue')).readStoredCatalogue(branchId)
}

const names = (rows: readonly CatalogueRow[]) => rows.map(({ product }) => product.name)

beforeEach(() => {
  branchId = newId()
  // Drops the answer of the test before; each hook test sets its own before it opens a till.
  vi.mocked(fetchCatalogue).mockReset()
})

describe('a till that opens', () => {
  // Each till gets its own QueryClient, so a second one in the same test finds no query results of
  // the first and has to start from the device.
  function openTill() {
    const client = new QueryClient()
    const wrapper = ({ children }: { children: ReactNode }) => (
      <QueryClientProvider client={client}>{children}</QueryClientProvider>
    )
    return renderHook(() => usePOSCatalog({ branchId, tenantId: 't1' }), { wrapper }).result
  }

  it('shows its own catalogue first and takes over what has changed since', async () => {
    await storeCatalogue(branchId, [row('Bread', 18, { modifier_groups: [] }), row('Cola')])
    // The promise's executor runs at once and replaces this placeholder, so calling `answer` later
    // settles the request. Until then the backend stays silent and the stored rows can be seen.
    let answer = (_rows: CatalogueRow[]) => {}
    vi.mocked(fetchCatalogue).mockReturnValue(
      new Promise((resolve) => {
        answer = (rows) => resolve({ rows, departments: null })
      }),
    )
    const till = openTill()
    await waitFor(() => expect(names(till.current.products)).toEqual(['Bread', 'Cola']))
    expect(till.current.isUsingOfflineCatalog).toBe(true)
    // The answer below brings a new Cola object with equal content. Keeping this one lets toBe
    // prove that the hook held on to the old object.
    const cola = till.current.products[1]
    answer([row('Bread', 21), row('Cola')])
    await waitFor(() => expect(till.current.isUsingOfflineCatalog).toBe(false))
    // The answer has no modifier_groups for Bread: the price becomes 21, while the stored groups
    // must survive the merge.
    expect(till.current.products).toMatchObject([{ price: 21, product: { modifier_groups: [] } }, {}])
    // A tile whose product is the same object isn't drawn again.
    expect(till.current.products[1]).toBe(cola)
    expect((await readAfterRestart())[0]!.price).toBe(21)
  })

  it('asks new prices at once, and moves no tile while somebody is served', async () => {
    await storeCatalogue(branchId, [row('Bread'), row('Cola')])
    // Changing isServing informs nobody; `tell` does, once the subscription has put the listener
    // in its place.
    const cart = { isServing: true, tell: () => {} }
    keepTilesFor({
      isServing: () => cart.isServing,
      subscribe: (listener) => {
        cart.tell = listener
        return () => {}
      },
    })
    let answer = (_rows: CatalogueRow[]) => {}
    vi.mocked(fetchCatalogue).mockReturnValue(
      new Promise((resolve) => {
        answer = (rows) => resolve({ rows, departments: null })
      }),
    )
    const till = openTill()
    await waitFor(() => expect(till.current.products).toHaveLength(2))
    // Apples is new, Bread costs 21 instead of 10 and Cola is gone. While serving, the price
    // changes but the tiles stay Bread and Cola.
    answer([row('Apples'), row('Bread', 21)])
    await waitFor(() => expect(till.current.products[0]!.price).toBe(21))
    expect(names(till.current.filteredProducts)).toEqual(['Bread', 'Cola'])
    // Whoever types its name wants the new one now.
    act(() => till.current.setSearchQuery('app'))
    expect(names(till.current.filteredProducts)).toEqual(['Apples'])
    act(() => till.current.setSearchQuery(''))
    // The flag changes before the listener is told, so that whoever asks on being told finds the
    // till free. Then Apples comes in and Cola goes.
    cart.isServing = false
    act(() => cart.tell())
    expect(names(till.current.filteredProducts)).toEqual(['Apples', 'Bread'])
  })

  // The message of the Error reaches the cashier as it stands. That of the plain object, a page of
  // some guest network, must give way to the offline text.
  it.each([
    ['fails', new Error('Bad gateway'), 'Bad gateway'],
    ["can't be reached", { message: '<h1>Guest WiFi</h1>' }, 'Offline — using cached catalog'],
  ])('goes on selling from the device when the backend %s', async (_, failure, message) => {
    await storeCatalogue(branchId, [row('Bread')])
    vi.mocked(fetchCatalogue).mockRejectedValue(failure)
    const till = openTill()
    // Until it has read its own catalogue it tries again after a second.
    const timeout = 5000
    // waitFor gives up after one second by default, which is too short for a second attempt.
    await waitFor(() => expect(till.current.catalogError?.message).toBe(message), { timeout })
    expect(names(till.current.filteredProducts)).toEqual(['Bread'])
    expect(till.current.isUsingOfflineCatalog).toBe(true)
  })

  it('opens in a new shop without a fault, but takes no goods from a till that has some', async () => {
    // The same refusal means two things: with nothing stored it is a new shop and no error, with
    // Bread stored it is an error and Bread stays.
    vi.mocked(fetchCatalogue).mockRejectedValue(new NothingListedError('No products'))
    const till = openTill()
    await waitFor(() => expect(till.current.isCatalogLoading).toBe(false))
    expect(till.current.catalogError).toBeNull()

    await storeCatalogue(branchId, [row('Bread')])
    const older = openTill()
    await waitFor(() => expect(older.current.catalogError?.message).toBe('No products'))
    expect(names(older.current.products)).toEqual(['Bread'])
  })

  it('finds products by a part of their name or of any of their numbers, in the order of the list', async () => {
    const numbered = { barcode: '6001234', plu_code: '4011', sku: 'FRU-1' }
    await storeCatalogue(branchId, [row('Bread'), row('Cola'), row('Bananas', 10, numbered)])
    vi.mocked(fetchCatalogue).mockRejectedValue(new Error('offline'))
    const till = openTill()
    await waitFor(() => expect(till.current.filteredProducts).toHaveLength(3))
    const find = (search: string) => {
      act(() => till.current.setSearchQuery(search))
      return names(till.current.filteredProducts)
    }
    expect(find('A')).toEqual(['Bananas', 'Bread', 'Cola'])
    expect(find('COL')).toEqual(['Cola'])
    // '1234' is the end of the barcode 6001234, so a match needn't begin at the start, and 'fru'
    // finds FRU-1 whatever the case.
    for (const number of ['1234', '4011', 'fru']) expect(find(number)).toEqual(['Bananas'])
  })
})

it('reads the catalogue that an older release has stored, each product once', async () => {
  const older = { branch_id: branchId, name: 'Cola', retail_incl: 0, base_price: 100, vat_type: 'standard' }
  // Cola is stored twice, in the flat shape and as a listing. The flat one was cached later and
  // wins: its 100 is expected as 115, with 15 per cent on top, under an id made of branch and
  // product.
  await offlineStorage.bulkSet(STORES.PRODUCTS_CACHE, [
    { ...older, id: 'cola', branch_price: 100, cached_at: '2026-02-01' },
    { ...row('cola', 90), cached_at: '2026-01-01' },
    { ...row('Bread'), cached_at: '2026-01-01' },
  ])
  // The second round reads what the first has left in the database, and must give the same rows.
  for (const _reading of ['old records', 'the packs they became']) {
    const rows = await readAfterRestart()
    expect(rows.map(({ id, product_id, price }) => [id, product_id, price]).sort()).toEqual([
      [`${branchId}-cola`, 'cola', 115],
      ['listing-Bread', 'Bread', 10],
    ])
  }
})

it('looks for an article in the open department first, and then everywhere', () => {
  const rows = [
    row('Beef mince', 10, { department_group_id: 'butchery' }),
    row('Mince pie', 10, { department_group_id: 'bakery' }),
    row('Gouda', 10, { department_group_id: 'fresh' }),
  ]
  const find = (search: string) =>
    names(filterCatalogue(rows, { departments: new Set(['butchery']), category: null, search }))
  // Both names contain 'mince', but a hit in the butchery keeps the pie of the bakery out. Gouda
  // has no hit there, so the search widens to all rows.
  expect(find('mince')).toEqual(['Beef mince'])
  expect(find('gouda')).toEqual(['Gouda'])
})

it('finds the products of a department and of all below it, also in a circle', () => {
  const department = (id: string, parent_id: string | null) => ({ id, parent_id }) as Department
  // a lies below c, c below b and b below a, so a walk that didn't remember where it had been
  // would never end. Tea hangs two levels below a; d is outside the circle.
  const tree = [department('a', 'c'), department('b', 'a'), department('c', 'b'), department('d', null)]
  const departments = withDescendants(tree, 'a')
  const rows = [row('Tea', 10, { department_group_id: 'c' }), row('Ham', 10, { department_group_id: 'd' })]
  expect(names(filterCatalogue(rows, { departments, category: null, search: '' }))).toEqual(['Tea'])
})

it('puts placed buttons first, then the order of the products, then names', () => {
  // The position belongs to the listing and not to its product, so `more` can't set it.
  const placed = { ...row('Zucchini'), button_position: 2 }
  const rows = [row('b'), row('A'), row('c', 10, { display_order: 1 }), placed]
  expect(names(sortCatalogue(rows, 'manual'))).toEqual(['Zucchini', 'c', 'A', 'b'])
  // Turning the names round puts b before A, yet the placed button stays in front.
  expect(names(sortCatalogue(rows, 'za'))).toEqual(['Zucchini', 'c', 'b', 'A'])
})
