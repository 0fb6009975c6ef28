import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import {
  categoriesOf,
  colourCategories,
  type Department,
  filterCatalogue,
  readSortMode,
  type SortMode,
  sortCatalogue,
  storeSortMode,
  withDescendants,
} from './catalogueView'
import { readDepartments } from './readDepartments'
import { readExtras } from './storedExtras'
import { type CatalogueScope, useCatalogueRows } from './useCatalogueRows'
import { useImageWarmUp } from './useImageWarmUp'

/** Nobody reads a list that changes at every key. */
const SEARCH_DELAY_MS = 180

/** The catalogue of a till or a kiosk, and what the person before it has chosen to see of it. */
export function usePOSCatalog(scope: CatalogueScope) {
  const { rows: products, isCurrent, ...state } = useCatalogueRows(scope)
  const departments = usePosDepartments(scope)
  useImageWarmUp(scope.branchId, isCurrent ? products : null)

  const [searchQuery, setSearchQuery] = useState('')
  const search = useDelayed(searchQuery, SEARCH_DELAY_MS)
  const [selectedCategory, setSelectedCategory] = useState<string | null>(null)
  const [selectedDepartmentId, selectDepartment] = useState<string | null>(null)
  const [showAllProducts, setShowAllProducts] = useState(false)
  const [sortMode, chooseSortMode] = useState(readSortMode)
  const hasDepartmentNav = departments.length > 0

  const categories = useMemo(() => categoriesOf(products), [products])
  const categoryColors = useMemo(() => colourCategories(categories), [categories])
  const sorted = useMemo(() => sortCatalogue(products, sortMode), [products, sortMode])
  const filteredProducts = useMemo(() => {
    const chosen = showAllProducts ? null : selectedDepartmentId
    return filterCatalogue(sorted, {
      departments: chosen ? withDescendants(departments, chosen) : null,
      category: hasDepartmentNav ? null : selectedCategory,
      search,
    })
  }, [sorted, departments, showAllProducts, selectedDepartmentId, hasDepartmentNav, selectedCategory, search])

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
    handleDepartmentChange(id: string | null) {
      selectDepartment(id)
      setShowAllProducts(false)
    },
    handleShowAllProducts() {
      selectDepartment(null)
      setShowAllProducts(true)
    },
    showAllProducts,
    hasDepartmentNav,
    sortMode,
    setSortMode(mode: SortMode) {
      storeSortMode(mode)
      chooseSortMode(mode)
    },
  }
}

const NO_DEPARTMENTS: Department[] = []

/** Those on the device stand in until the backend has answered, and while it can't. */
function usePosDepartments({ branchId, customerId, cashSessionId }: CatalogueScope): Department[] {
  const enabled = Boolean(branchId && customerId)
  const live = useQuery({
    queryKey: ['pos-departments-check', customerId, cashSessionId ?? 'auth'],
    queryFn: () => readDepartments(branchId!, customerId),
    enabled,
  })
  const stored = useQuery({
    queryKey: ['stored-departments', customerId],
    queryFn: () => readExtras<Department>('department_groups', customerId),
    select: (departments) => departments.filter(({ show_on_pos }) => show_on_pos),
    enabled,
  })
  return live.data ?? stored.data ?? NO_DEPARTMENTS
}

function useDelayed<Value>(value: Value, delayMs: number): Value {
  const [delayed, setDelayed] = useState(value)
  useEffect(() => {
    const timer = setTimeout(setDelayed, delayMs, value)
    return () => clearTimeout(timer)
  }, [value, delayMs])
  return delayed
}
