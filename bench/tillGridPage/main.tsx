/*
 * The selling side of a till with as many products as wished, without a backend: /bench/tillGridPage/?products=10000.
 * `&departments` shows the departments' home view, `&combos`, `&empty` and `&error` what their names say.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { useCallback, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { MemoryRouter } from 'react-router'
import '@/ui/theme.css'
import { queryClient } from '@/core/routes/queryClient'
import { AuthProvider } from '@/core/session/AuthProvider'
import { replaceCatalogExtras } from '@/device/storedExtras'
import { CatalogLoadError } from '@/pos/grid/CatalogLoadError'
import { CategorySidebar } from '@/pos/grid/CategorySidebar'
import { scannedLine } from '@/pos/grid/catalogueLine'
import { AT_START, DepartmentDrillDown } from '@/pos/grid/DepartmentDrillDown'
import { DepartmentRail } from '@/pos/grid/DepartmentRail'
import { findByBarcode } from '@/pos/grid/findByBarcode'
import { ProductGrid } from '@/pos/grid/ProductGrid'
import { SearchBox } from '@/pos/grid/SearchRow'
import { useScannerKeys } from '@/pos/grid/useScannerKeys'
import { type Cart, useCart } from '@/sale/cart/useCart'
import { formatMoney } from '@/shared/money'
import { storeCatalogue } from '@/terminal/catalogue/storedCatalogue'
import { usePOSCatalog } from '@/terminal/catalogue/usePOSCatalog'
import { ToastArea } from '@/ui/layers/ToastAreas'
import { notify } from '@/ui/layers/toast'
import { useTillDensity } from '@/ui/touch/density'
import { installFastTapLock } from '@/ui/touch/fastTap'
import { BRANCH, departmentRows, fillShelves, TENANT } from './shelves'

/**
 * Flags count by their presence alone, so `&empty=false` still turns the empty state on. Only
 * `products` has its value read.
 */
const asked = new URLSearchParams(window.location.search)

/**
 * The catalogue hook keeps the search, the department and the sort mode, and this component adds
 * only the path of the drill-down. With department navigation there is a sidebar beside either the
 * home view or the grid; without it, the rail stands beside the grid.
 */
function Till() {
  useTillDensity()
  const catalogue = usePOSCatalog({ branchId: BRANCH, tenantId: TENANT })
  // Kept here and not in the drill-down, because a search or a chosen department takes that
  // component off the page, and its own state would go with it.
  const [path, walk] = useState(AT_START)
  const { products, setSearchQuery, handleDepartmentChange, handleShowAllProducts } = catalogue

  // Search and department both have to be cleared, as either one keeps `isHome` false. The path is
  // reset too, or the drill-down would reopen at the level where it was left.
  const goBack = useCallback(() => {
    setSearchQuery('')
    handleDepartmentChange(null)
    walk(AT_START)
  }, [setSearchQuery, handleDepartmentChange])

  // Looks through all `products` and not the filtered ones, so a scan finds an article that the
  // current department or search hides. A code without a match leaves the order as it is and shows
  // a message.
  useScannerKeys(async (code) => {
    const match = await findByBarcode(products, { tenantId: TENANT, branchId: BRANCH }, code)
    if (match) addToCart(scannedLine(match))
    else notify.error(`Product not found for barcode: ${code}`)
  })

  const { hasDepartmentNav, selectedDepartmentId, showAllProducts, searchQuery } = catalogue
  // Typing the first letter on the home view makes `searchQuery` non-empty, so the grid takes over
  // with the same query in its own search; emptying it again brings the home view back. Without
  // department navigation this is always false.
  const isHome = hasDepartmentNav && !selectedDepartmentId && !showAllProducts && !searchQuery
  return (
    <div className="flex h-dvh flex-col">
      <header className="flex h-14 shrink-0 items-center border-b bg-card px-4 font-semibold">
        Corner Shop
      </header>
      <div className="flex min-h-0 flex-1">
        {hasDepartmentNav ? (
          <CategorySidebar
            tenantId={TENANT}
            products={products}
            selectedDepartmentId={selectedDepartmentId}
            showAllProducts={showAllProducts}
            onSelectDepartment={handleDepartmentChange}
            onShowAllProducts={handleShowAllProducts}
          />
        ) : (
          <DepartmentRail
            categories={catalogue.categories}
            categoryColors={catalogue.categoryColors}
            selectedCategory={catalogue.selectedCategory}
            onSelectCategory={catalogue.setSelectedCategory}
          />
        )}
        <main className="flex min-w-0 flex-1 flex-col gap-2 p-2">
          {(asked.has('error') || asked.has('empty')) && (
            <CatalogLoadError
              error={asked.has('error') ? new Error('Failed to fetch') : null}
              isRetrying={false}
              onRetry={() => {}}
            />
          )}
          {isHome ? (
            <>
              <SearchBox
                className="flex-none"
                placeholder="Search all products..."
                value={searchQuery}
                onChange={setSearchQuery}
              />
              <DepartmentDrillDown
                tenantId={TENANT}
                branchId={BRANCH}
                products={products}
                onAddToCart={addToCart}
                onDepartmentChange={handleDepartmentChange}
                path={path}
                onWalk={walk}
              />
            </>
          ) : (
            <ProductGrid
              products={catalogue.filteredProducts}
              catalogProducts={products}
              categoryColors={catalogue.categoryColors}
              searchQuery={searchQuery}
              onSearchChange={setSearchQuery}
              allowWithoutScan={async () => null}
              onAddToCart={addToCart}
              tenantId={TENANT}
              branchId={BRANCH}
              onBack={hasDepartmentNav ? goBack : undefined}
              sortMode={catalogue.sortMode}
              onSortModeChange={catalogue.setSortMode}
            />
          )}
        </main>
        <Order />
      </div>
    </div>
  )
}

/**
 * Does nothing until `Order` has drawn for the first time. There is one such variable for the
 * whole module, so it can serve only one `Order` on the page.
 */
let addToOrder: Cart['addToCart'] = () => {}
/**
 * Keeps the same identity for as long as the page lives, so the grid never gets a new handler
 * because the cart changed. It looks up `addToOrder` at each call and thus reaches the latest one.
 */
const addToCart: Cart['addToCart'] = (line) => addToOrder(line)

/** By itself, as on the till: a line that is added draws only this. */
function Order() {
  const { cart, addToCart, totals } = useCart()
  // Set again at each draw, so that a tap or a scan works with the function from the latest one.
  // The name here is the cart's own, which hides the module's `addToCart`; assigning that one
  // instead would make it call itself without end.
  addToOrder = addToCart
  return (
    <aside className="isolate flex w-95 shrink-0 flex-col border-l bg-card">
      <ol aria-label="Order" className="min-h-0 flex-1 overflow-y-auto p-2">
        {cart.map((line) => (
          <li key={line.key} className="flex min-h-12 items-center gap-3 border-b px-2">
            <span className="tabular-nums">{line.quantity}</span>
            <span className="flex-1">{line.name}</span>
            <span className="tabular-nums">{formatMoney(line.price * line.quantity)}</span>
          </li>
        ))}
      </ol>
      <output className="border-t p-4 text-right font-semibold text-3xl tabular-nums">
        {formatMoney(totals.total)}
      </output>
    </aside>
  )
}

/**
 * Each write is awaited before the first draw, so the till doesn't start on half-filled storage.
 * If one of them fails, nothing is drawn.
 */
async function open(): Promise<void> {
  // The ids are the same ones under which the catalogue is filled below and which `Till` hands to
  // its hook.
  localStorage.setItem(
    'terminal_session',
    JSON.stringify({ terminal_id: 'till', branch_id: BRANCH, customer_id: TENANT }),
  )
  // `??` stands in only for a missing parameter: `?products=0` stays 0, where `||` would turn it
  // into 10,000.
  await storeCatalogue(BRANCH, fillShelves(Number(asked.get('products') ?? 10_000)))
  // Called without the flag as well, with an empty list, so that departments from an earlier visit
  // give way. The combos below work likewise.
  await replaceCatalogExtras(
    'department_groups',
    TENANT,
    asked.has('departments') ? [...departmentRows()] : [],
  )
  // The prices come to 65, 85 and 105.
  const combos = ['Boerewors roll and drink', 'Breakfast for two', 'Coffee and cake'].map((name, at) => ({
    id: `combo-${at}`,
    name,
    price: 65 + at * 20,
    is_active: true,
  }))
  await replaceCatalogExtras('combos', TENANT, asked.has('combos') ? combos : [])
  // The memory router keeps its location to itself, so moving about in the till leaves the address
  // and its flags alone.
  createRoot(document.getElementById('root')!).render(
    <QueryClientProvider client={queryClient}>
      <MemoryRouter>
        <AuthProvider>
          <Till />
          <ToastArea />
        </AuthProvider>
      </MemoryRouter>
    </QueryClientProvider>,
  )
}

// A function, so that the path is read when it is asked for. It is the window's path, which the
// memory router doesn't change.
installFastTapLock(() => window.location.pathname)
void open()
