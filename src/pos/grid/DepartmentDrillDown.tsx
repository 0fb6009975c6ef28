import { ArrowLeft } from 'lucide-react'
import { memo, useMemo } from 'react'
import type { NewCartLine } from '@/sale/cart/cartLine'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { type PosDepartment, usePosDepartments } from '@/terminal/catalogue/usePosDepartments'
import { Button } from '@/ui/Button'
import { assignCategoryTileStyles, toTitleCase } from '../catalogue/categoryTiles'
import { DepartmentTiles } from './DepartmentTiles'
import { childrenOf, topDepartments } from './departmentTree'
import { FavouritesScreen } from './FavouritesScreen'

interface DepartmentDrillDownProps {
  tenantId: string | null | undefined
  branchId: string | null | undefined
  products: readonly CatalogueRow[]
  onAddToCart: (line: NewCartLine) => void
  /** The till shows the products of a department, or of none. */
  onDepartmentChange: (id: string | null) => void
  /** The departments that were opened to get here; `AT_START` for none. */
  path: PosDepartment[]
  onWalk: (path: PosDepartment[]) => void
}

/** Always the same, so that leading a till back to where it stands draws nothing anew. */
export const AT_START: PosDepartment[] = []

/** From the favourites down through the departments, until one holds nothing but products. */
export const DepartmentDrillDown = memo(function DepartmentDrillDown(props: DepartmentDrillDownProps) {
  const { tenantId, branchId, products, onAddToCart, onDepartmentChange, path, onWalk } = props
  const departments = usePosDepartments(branchId, tenantId)
  const here = path.at(-1)
  const shown = useMemo(
    () => (here ? childrenOf(departments, here.id) : topDepartments(departments)),
    [departments, here],
  )
  const styles = useMemo(() => assignCategoryTileStyles(shown), [shown])

  function open(department: PosDepartment) {
    const hasChildren = childrenOf(departments, department.id).length > 0
    if (hasChildren) onWalk([...path, department])
    onDepartmentChange(hasChildren ? null : department.id)
  }

  if (shown.length === 0) return null
  if (!here) {
    return (
      <FavouritesScreen
        branchId={branchId}
        tenantId={tenantId}
        allDepartments={departments}
        rootDepartments={shown}
        products={products}
        tileStyles={styles}
        onDepartmentClick={open}
        onAddToCart={onAddToCart}
      />
    )
  }
  return (
    <DepartmentTiles
      key={here.id}
      shown={shown}
      allDepartments={departments}
      styles={styles}
      onDepartment={open}
      heading={(page, pages) => ({
        title: path.map(({ name }) => toTitleCase(name)).join(' › '),
        caption: pages > 1 ? `Page ${page + 1} of ${pages}` : undefined,
      })}
      before={
        <Button variant="outline" onClick={() => onWalk(path.length > 1 ? path.slice(0, -1) : AT_START)}>
          <ArrowLeft />
          Back
        </Button>
      }
    />
  )
})
