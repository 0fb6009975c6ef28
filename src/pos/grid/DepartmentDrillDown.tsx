import { ArrowLeft } from 'lucide-react'
import { memo, useMemo, useState } from 'react'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { type PosDepartment, usePosDepartments } from '@/terminal/catalogue/usePosDepartments'
import { Button } from '@/ui/Button'
import type { NewCartLine } from '../cart/cartLine'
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
  /** Another number leads back to the start. */
  resetSignal: number
}

const NOWHERE: PosDepartment[] = []

/** From the favourites down through the departments, until one holds nothing but products. */
export const DepartmentDrillDown = memo(function DepartmentDrillDown(props: DepartmentDrillDownProps) {
  const { tenantId, branchId, products, onAddToCart, onDepartmentChange, resetSignal } = props
  const departments = usePosDepartments(branchId, tenantId)
  const [walked, setWalked] = useState({ resetSignal, path: NOWHERE })
  const path = walked.resetSignal === resetSignal ? walked.path : NOWHERE
  const here = path.at(-1)
  const shown = useMemo(
    () => (here ? childrenOf(departments, here.id) : topDepartments(departments)),
    [departments, here],
  )
  const styles = useMemo(() => assignCategoryTileStyles(shown), [shown])

  function open(department: PosDepartment) {
    const hasChildren = childrenOf(departments, department.id).length > 0
    if (hasChildren) setWalked({ resetSignal, path: [...path, department] })
    onDepartmentChange(hasChildren ? null : department.id)
  }

  if (shown.length === 0) return null
  if (!here) {
    return (
      <FavouritesScreen
        branchId={branchId}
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
        <Button variant="outline" onClick={() => setWalked({ resetSignal, path: path.slice(0, -1) })}>
          <ArrowLeft />
          Back
        </Button>
      }
    />
  )
})
