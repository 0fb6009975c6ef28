/*
 * Joins the rows of the catalogue with the viewer's search, category, department and sort order
 * into the list that the grid draws. Rows pass through a steadying step, are sorted, and are then
 * filtered; each stage is memoised, so a change repeats just the stages that depend on it. The
 * choices live in this hook's state, and the sort order is also stored for the next start.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'
import type { CatalogueRow } from './catalogueRows'
import {
  categoriesOf,
  colourCategories,
  filterCatalogue,
  prepareSearch,
  readSortMode,
  type SortMode,
  sortCatalogue,
  storeSortMode,
  withDescendants,
} from './catalogueView'
import { useSteadyRows } from './steadyTiles'
import { type CataloguePlace, useCatalogueRows } from './useCatalogueRows'
import { useImageWarmUp } from './useImageWarmUp'
import { usePosDepartments } from './usePosDepartments'

/** The catalogue of a till or a kiosk, and what the person before it has chosen to see of it. */
export function usePOSCatalog(place: CataloguePlace) {
  const { rows, isCurrent, ...state } = useCatalogueRows(place)
  const products = useSteadyRows(rows)
  const departments = usePosDepartments(place.branchId, place.tenantId)
  useImageWarmUp(place.branchId, isCurrent ? products : null)

  const [searchQuery, setSearchQuery] = useState('')
  const [selectedCategory, setSelectedCategory] = useState<string | null>(null)
  const [selectedDepartmentId, selectDepartment] = useState<string | null>(null)
  const [showAllProducts, setShowAllProducts] = useState(false)
  // Passed uncalled, so React reads the stored mode on the first render and not on each one.
  const [sortMode, chooseSortMode] = useState(readSortMode)
  const hasDepartmentNav = departments.length > 0

  const categories = useMemo(() => categoriesOf(products), [products])
  const categoryColors = useMemo(() => colourCategories(categories), [categories])
  // Whoever types a name looks for the product and not for its place: he also finds one that is new.
  const isSearching = searchQuery.trim() !== ''
  // Depends on whether there is a search, not on its text: the second letter filters again but
  // doesn't sort again.
  const sorted = useMemo(
    () => sortCatalogue(isSearching ? rows : products, sortMode),
    [isSearching, rows, products, sortMode],
  )
  usePreparedSearch(sorted)
  const filteredProducts = useMemo(() => {
    // Showing all overrides a department. A chosen category counts only while there are no
    // departments to navigate by.
    const chosen = showAllProducts ? null : selectedDepartmentId
    return filterCatalogue(sorted, {
      departments: chosen ? withDescendants(departments, chosen) : null,
      category: hasDepartmentNav ? null : selectedCategory,
      search: searchQuery,
    })
  }, [
    sorted,
    departments,
    showAllProducts,
    selectedDepartmentId,
    hasDepartmentNav,
    selectedCategory,
    searchQuery,
  ])

  // The same functions every time: a grid that gets new ones draws all its tiles anew.
  const handleDepartmentChange = useCallback((id: string | null) => {
    // Both handlers set both states, so a chosen department and "show all" are never on together.
    selectDepartment(id)
    setShowAllProducts(false)
  }, [])
  const handleShowAllProducts = useCallback(() => {
    selectDepartment(null)
    setShowAllProducts(true)
  }, [])
  const setSortMode = useCallback((mode: SortMode) => {
    // Storing keeps the choice for the next mount; the state is what sorts the present grid again.
    storeSortMode(mode)
    chooseSortMode(mode)
  }, [])

  return {
    ...state,
    products,
    filteredProducts,
    categories,
    categoryColors,
    searchQuery,
    setSearchQuery,
    selectedCategory,
    setSelectedCategory,
    selectedDepartmentId,
    handleDepartmentChange,
    handleShowAllProducts,
    showAllProducts,
    hasDepartmentNav,
    sortMode,
    setSortMode,
  }
}

const PREPARED_AFTER_MS = 500

/**
 * Prepares the search once a list has stood for half a second. Lists that come at 0 and 300 ms
 * cause one run, at 800 ms, for the second; unmounting cancels a waiting one.
 */
function usePreparedSearch(rows: CatalogueRow[]): void {
  useEffect(() => {
    const timer = setTimeout(prepareSearch, PREPARED_AFTER_MS, rows)
    return () => clearTimeout(timer)
  }, [rows])
}
