import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTerminalSettings } from '@/device/settings/useTerminalSettings'
import type { NewCartLine } from '@/sale/cart/cartLine'
import { usePOSCatalog } from '@/terminal/catalogue/usePOSCatalog'
import { isFocusLost } from '@/ui/touch/keptFocus'
import { CatalogLoadError } from '../../grid/CatalogLoadError'
import { CategorySidebar } from '../../grid/CategorySidebar'
import { AT_START, DepartmentDrillDown } from '../../grid/DepartmentDrillDown'
import { DepartmentRail } from '../../grid/DepartmentRail'
import { ProductGrid } from '../../grid/ProductGrid'
import { SearchBox } from '../../grid/SearchRow'
import { mayBeVoucher } from '../../held/voucherCode'
import { onChange } from '../background'
import { allowAtTill } from '../tillRights'
import { useTill, useTillState } from '../useTill'
import { addLineToSale } from './changeLines'

/** The left and the middle of the till: everything that can be sold, and the ways to find it. */
export function Browsing() {
  const till = useTill()
  const session = useTillState(({ place }) => place.session)
  const cashSessionId = useTillState(({ shift }) => shift.cashSessionId)
  const leavings = useLeavings()
  const place = { branchId: session?.branch_id, tenantId: session?.customer_id }
  const catalogue = usePOSCatalog({ ...place, cashSessionId })
  const { path, walk, selectDepartment, leaveDepartment, showAll } = useStartOfBrowsing(catalogue)
  const add = useCallback((line: NewCartLine) => void addLineToSale(till, line), [till])
  const allowWithoutScan = useCallback(
    (productName: string) =>
      allowAtTill(till, 'allow_selling_via_lookup', {
        title: 'Manager override',
        description: `Authorise selling "${productName}" without a barcode scan.`,
      }),
    [till],
  )

  const loadVoucher = useCallback(
    async (code: string) =>
      mayBeVoucher(code) && (await import('../../held/loadVoucher')).loadVoucher(till, code),
    [till],
  )

  // The button that began the shift has gone, and a keyboard would begin again at the top of the page.
  const goods = useRef<HTMLElement>(null)
  useEffect(() => {
    if (isFocusLost()) goods.current?.focus({ preventScroll: true })
  }, [])

  const { products, filteredProducts, hasDepartmentNav, searchQuery, setSearchQuery } = catalogue
  const { selectedDepartmentId, showAllProducts } = catalogue
  // Set in the office or on the device itself.
  const isScanOnly = useTillState(({ place }) => place.officeSettings?.isScanOnly)
  const scanOnly = useTerminalSettings().scanOnly || isScanOnly === true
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
      <main ref={goods} tabIndex={-1} className="flex min-w-0 flex-1 flex-col gap-2 bg-card p-2 outline-none">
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
              key={leavings}
              {...place}
              products={products}
              onAddToCart={add}
              onDepartmentChange={catalogue.handleDepartmentChange}
              path={path}
              onWalk={walk}
            />
          </>
        ) : (
          <ProductGrid
            key={leavings}
            {...place}
            scanOnly={scanOnly}
            products={filteredProducts}
            catalogProducts={products}
            isLoading={products.length === 0 && catalogue.isCatalogLoading}
            categoryColors={catalogue.categoryColors}
            searchQuery={searchQuery}
            onSearchChange={setSearchQuery}
            onAddToCart={add}
            takesOtherCode={loadVoucher}
            allowWithoutScan={allowWithoutScan}
            sortMode={catalogue.sortMode}
            onSortModeChange={catalogue.setSortMode}
            onBack={hasDepartmentNav ? leaveDepartment : undefined}
          />
        )}
      </main>
    </>
  )
}

/** How often a waiter has left this till. What it was asking goes with him. */
function useLeavings(): number {
  const isLeft = useTillState(({ staff }) => staff.activeWaiter === null)
  const [known, setKnown] = useState({ isLeft, count: 0 })
  if (known.isLeft !== isLeft) setKnown({ isLeft, count: known.count + Number(isLeft) })
  return known.count
}

type Catalogue = ReturnType<typeof usePOSCatalog>

/**
 * Between two customers nothing of the last one's search is left. Most never searched: a till that stands at its start
 * already isn't drawn anew for it.
 */
function useStartOfBrowsing(catalogue: Catalogue) {
  const till = useTill()
  const [path, walk] = useState(AT_START)
  const { setSearchQuery, setSelectedCategory, handleDepartmentChange, handleShowAllProducts } = catalogue
  // The same functions every time: with new ones the sidebar would be drawn at every key of a search.
  const selectDepartment = useCallback(
    (id: string | null) => {
      setSearchQuery('')
      handleDepartmentChange(id)
      walk(AT_START)
    },
    [setSearchQuery, handleDepartmentChange],
  )
  /** To where its tile stands: the start, or the departments among which it was opened. */
  const leaveDepartment = useCallback(() => {
    setSearchQuery('')
    handleDepartmentChange(null)
  }, [setSearchQuery, handleDepartmentChange])
  const showAll = useCallback(() => {
    setSearchQuery('')
    handleShowAllProducts()
    walk(AT_START)
  }, [setSearchQuery, handleShowAllProducts])
  useLayoutEffect(() => {
    const backToStart = () => {
      setSelectedCategory(null)
      selectDepartment(null)
    }
    return onChange(till, ({ screen }) => screen.resetSignal, backToStart)
  }, [till, setSelectedCategory, selectDepartment])
  return { path, walk, selectDepartment, leaveDepartment, showAll }
}

/**
 * A till that sells from its own copy has goods: that there is no line, the header says already. And a department may
 * well be empty.
 */
function hasLoadError(catalogue: Catalogue, isAtStart: boolean): boolean {
  const { catalogError: error, isCatalogLoading, products, searchQuery } = catalogue
  if (error) return !(/^offline/i.test(error.message) && products.length > 0)
  return !isCatalogLoading && products.length === 0 && !searchQuery && !isAtStart
}
