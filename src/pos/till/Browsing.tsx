import { useCallback, useState } from 'react'
import { usePOSCatalog } from '@/terminal/catalogue/usePOSCatalog'
import { useTerminalSettings } from '@/terminal/settings/useTerminalSettings'
import type { NewCartLine } from '../cart/cartLine'
import { CatalogLoadError } from '../grid/CatalogLoadError'
import { CategorySidebar } from '../grid/CategorySidebar'
import { DepartmentDrillDown } from '../grid/DepartmentDrillDown'
import { DepartmentRail } from '../grid/DepartmentRail'
import { ProductGrid } from '../grid/ProductGrid'
import { SearchBox } from '../grid/SearchRow'
import { addLineToSale } from './addLine'
import { allowAtTill } from './tillRights'
import { useTill, useTillState } from './useTill'

/** The left and the middle of the till: everything that can be sold, and the ways to find it. */
export function Browsing() {
  const till = useTill()
  const session = useTillState(({ place }) => place.session)
  const cashSessionId = useTillState(({ shift }) => shift.cashSessionId)
  const isLeft = useTillState(({ staff }) => staff.activeWaiter === null)
  const place = { branchId: session?.branch_id, tenantId: session?.customer_id }
  const catalogue = usePOSCatalog({ ...place, customerId: place.tenantId, cashSessionId })
  const { signal, selectDepartment, showAll } = useStartOfBrowsing(catalogue)
  const add = useCallback((line: NewCartLine) => addLineToSale(till, line), [till])
  const allowWithoutScan = useCallback(
    (productName: string) =>
      allowAtTill(till, 'allow_selling_via_lookup', {
        title: 'Manager override',
        description: `Authorise selling "${productName}" without a barcode scan.`,
      }),
    [till],
  )
  const backToStart = useCallback(() => selectDepartment(null), [selectDepartment])

  const { products, filteredProducts, hasDepartmentNav, searchQuery, setSearchQuery } = catalogue
  const { selectedDepartmentId, showAllProducts } = catalogue
  const { scanOnly } = useTerminalSettings()
  const isAtStart = hasDepartmentNav && !scanOnly && !selectedDepartmentId && !showAllProducts && !searchQuery
  return (
    <>
      {hasDepartmentNav ? (
        <CategorySidebar
          {...place}
          products={products}
          selectedDepartmentId={selectedDepartmentId}
          showAllProducts={showAllProducts}
          onSelectDepartment={selectDepartment}
          onShowAllProducts={showAll}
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
        {hasLoadError(catalogue, isAtStart) && (
          <CatalogLoadError
            error={catalogue.catalogError}
            isRetrying={catalogue.isCatalogLoading}
            onRetry={catalogue.refetchCatalog}
          />
        )}
        {isAtStart ? (
          <>
            <SearchBox
              className="flex-none"
              placeholder="Search all products..."
              value={searchQuery}
              onChange={setSearchQuery}
            />
            <DepartmentDrillDown
              {...place}
              products={products}
              onAddToCart={add}
              onDepartmentChange={catalogue.handleDepartmentChange}
              resetSignal={signal}
            />
          </>
        ) : (
          <ProductGrid
            // What it was asking goes with the waiter who left it.
            key={String(isLeft)}
            {...place}
            products={filteredProducts}
            catalogProducts={products}
            categoryColors={catalogue.categoryColors}
            searchQuery={searchQuery}
            onSearchChange={setSearchQuery}
            onAddToCart={add}
            allowWithoutScan={allowWithoutScan}
            sortMode={catalogue.sortMode}
            onSortModeChange={catalogue.setSortMode}
            onBack={hasDepartmentNav ? backToStart : undefined}
          />
        )}
      </main>
    </>
  )
}

type Catalogue = ReturnType<typeof usePOSCatalog>

/** Between two customers nothing of the last one's search is left. */
function useStartOfBrowsing(catalogue: Catalogue) {
  const resetSignal = useTillState(({ screen }) => screen.resetSignal)
  const [seen, see] = useState(resetSignal)
  const [choices, setChoices] = useState(0)
  if (seen !== resetSignal) {
    see(resetSignal)
    catalogue.setSearchQuery('')
    catalogue.setSelectedCategory(null)
    catalogue.handleDepartmentChange(null)
  }
  const { setSearchQuery, handleDepartmentChange, handleShowAllProducts } = catalogue
  // The same functions every time: with new ones the sidebar would be drawn at every key of a search.
  const selectDepartment = useCallback(
    (id: string | null) => {
      setSearchQuery('')
      handleDepartmentChange(id)
      setChoices((before) => before + 1)
    },
    [setSearchQuery, handleDepartmentChange],
  )
  const showAll = useCallback(() => {
    setSearchQuery('')
    handleShowAllProducts()
    setChoices((before) => before + 1)
  }, [setSearchQuery, handleShowAllProducts])
  /** Another number of the signal leads the departments back to their start. */
  return { signal: resetSignal + choices, selectDepartment, showAll }
}

/** A till that sells from its own copy has goods: that there is no line, the header says already. */
function hasLoadError(catalogue: Catalogue, isAtStart: boolean): boolean {
  const { catalogError: error, isCatalogLoading, products, filteredProducts, searchQuery } = catalogue
  if (error) return !(/^offline/i.test(error.message) && products.length > 0)
  return !isCatalogLoading && filteredProducts.length === 0 && !searchQuery && !isAtStart
}
