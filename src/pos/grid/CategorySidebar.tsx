import { LayoutGrid } from 'lucide-react'
import { memo, type ReactNode, useMemo } from 'react'
import { readTerminalSession } from '@/device/terminalSession'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { withDescendants } from '@/terminal/catalogue/catalogueView'
import { usePosDepartments } from '@/terminal/catalogue/usePosDepartments'
import { cn } from '@/ui/cn'
import { departmentColour, toTitleCase } from '../catalogue/categoryTiles'
import { DepartmentPicture } from './DepartmentPicture'
import { departmentIcon, topDepartments, totalsByDepartment } from './departmentTree'
import { tonedWith } from './tileColours'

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
    <nav aria-label="Categories" className="flex w-52 shrink-0 flex-col border-r bg-background max-xl:w-24">
      <h2 className="px-4 pt-3 pb-0.5 text-muted-foreground text-xs max-xl:px-0 max-xl:pt-2 max-xl:text-center">
        Categories
      </h2>
      {/* The desktop shell's badge and dot lie over the foot of it, and the last row must be scrollable past them. */}
      <div className="flex min-h-0 flex-1 flex-col gap-0.5 overflow-y-auto overscroll-contain p-2 pb-16 max-xl:p-1 max-xl:pb-16">
        <Row
          name="All Items"
          count={products.length}
          isSelected={showAllProducts && !selectedDepartmentId}
          onSelect={props.onShowAllProducts}
          picture={<LayoutGrid aria-hidden className="size-6" strokeWidth={1.75} />}
        />
        {top.map((department) => (
          <Row
            key={department.id}
            name={toTitleCase(department.name)}
            count={counts.get(department.id) ?? 0}
            isSelected={department === selected}
            onSelect={() => props.onSelectDepartment(department.id)}
            tone={tonedWith(departmentColour(department))}
            picture={
              <DepartmentPicture
                src={department.image_url}
                size={96}
                icon={departmentIcon(department, departments)}
                colour={departmentColour(department)}
                className="size-6 shrink-0"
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
  /** Chosen, it has the ground of its goods. */
  tone?: string
  picture: ReactNode
}

function Row({ name, count, isSelected, onSelect, tone = 'bg-foreground/8', picture }: RowProps) {
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      className={cn(
        'pressable focus-ring flex min-h-13 w-full shrink-0 items-center gap-3 rounded-md px-2.5 py-1 text-left',
        isSelected ? `${tone} font-semibold` : 'hover:bg-muted',
        // A tablet that is held upright needs the width for its products.
        'max-xl:min-h-16 max-xl:flex-col max-xl:justify-center max-xl:gap-1 max-xl:px-0 max-xl:text-center max-xl:text-sm',
      )}
      onClick={onSelect}
    >
      {picture}
      <span className="line-clamp-2 min-w-0 flex-1 break-words text-foreground leading-5 max-xl:w-full max-xl:flex-none max-xl:leading-4">
        {name}
      </span>
      <span className="font-normal text-muted-foreground text-sm tabular-nums max-xl:hidden">{count}</span>
    </button>
  )
}
