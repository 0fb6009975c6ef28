import { LayoutGrid } from 'lucide-react'
import { memo, type ReactNode, useMemo } from 'react'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { withDescendants } from '@/terminal/catalogue/catalogueView'
import { usePosDepartments } from '@/terminal/catalogue/usePosDepartments'
import { readTerminalSession } from '@/terminal/terminalSession'
import { cn } from '@/ui/cn'
import { departmentColour, toTitleCase } from '../catalogue/categoryTiles'
import { DepartmentPicture } from './DepartmentPicture'
import { departmentIcon, topDepartments, totalsByDepartment } from './departmentTree'

interface CategorySidebarProps {
  tenantId: string | null | undefined
  products: readonly CatalogueRow[]
  selectedDepartmentId: string | null
  showAllProducts: boolean
  onSelectDepartment: (id: string) => void
  onShowAllProducts: () => void
}

/** The top departments, each with the number of products in it and below it. */
export const CategorySidebar = memo(function CategorySidebar(props: CategorySidebarProps) {
  const { tenantId, products, selectedDepartmentId, showAllProducts } = props
  const departments = usePosDepartments(readTerminalSession()?.branch_id, tenantId)
  const top = useMemo(() => topDepartments(departments), [departments])
  const counts = useMemo(
    () => totalsByDepartment(top, departments, products, () => 1),
    [top, departments, products],
  )
  // Whoever has gone on to a department below still sees where he is.
  const selected = useMemo(
    () => top.find(({ id }) => withDescendants(departments, id).has(selectedDepartmentId ?? '')),
    [top, departments, selectedDepartmentId],
  )

  return (
    <nav aria-label="Categories" className="flex w-52 shrink-0 flex-col border-r bg-card max-lg:w-24">
      <h2 className="px-4 pt-3 pb-1 font-semibold text-muted-foreground text-sm max-lg:px-3 max-lg:text-xs">
        Categories
      </h2>
      {/* The desktop shell's badge and dot lie over the foot of it, and the last row must be scrollable past them. */}
      <div className="flex min-h-0 flex-1 flex-col gap-1 overflow-y-auto overscroll-contain p-2 pb-16 max-lg:px-1">
        <Row
          name="All Items"
          count={products.length}
          isSelected={showAllProducts && !selectedDepartmentId}
          onSelect={props.onShowAllProducts}
          picture={<LayoutGrid aria-hidden className="size-7" strokeWidth={1.75} />}
        />
        {top.map((department) => (
          <Row
            key={department.id}
            name={toTitleCase(department.name)}
            count={counts.get(department.id) ?? 0}
            isSelected={department === selected}
            onSelect={() => props.onSelectDepartment(department.id)}
            picture={
              <DepartmentPicture
                src={department.image_url}
                size={96}
                icon={departmentIcon(department, departments)}
                colour={departmentColour(department)}
                className="size-7 shrink-0"
              />
            }
          />
        ))}
      </div>
    </nav>
  )
})

interface RowProps {
  name: string
  count: number
  isSelected: boolean
  onSelect: () => void
  picture: ReactNode
}

function Row({ name, count, isSelected, onSelect, picture }: RowProps) {
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      className={cn(
        'pressable focus-ring flex min-h-13 w-full shrink-0 items-center gap-3 rounded-md px-2 py-1 text-left font-medium',
        'hover:bg-accent aria-pressed:bg-secondary aria-pressed:text-secondary-foreground',
        // A tablet that is held upright needs the width for its products.
        'max-lg:flex-col max-lg:gap-1 max-lg:px-0 max-lg:text-center max-lg:text-sm',
      )}
      onClick={onSelect}
    >
      {picture}
      <span className="line-clamp-2 min-w-0 flex-1 break-words leading-5 max-lg:w-full max-lg:leading-4">
        {name}
      </span>
      <span className="rounded-full bg-muted px-2 py-0.5 font-normal text-muted-foreground text-xs tabular-nums max-lg:hidden">
        {count}
      </span>
    </button>
  )
}
