import { LayoutGrid } from 'lucide-react'
import { memo } from 'react'
import { cn } from '@/ui/cn'

interface DepartmentRailProps {
  categories: readonly string[]
  categoryColors: Readonly<Record<string, string>>
  selectedCategory: string | null
  onSelectCategory: (category: string | null) => void
}

const RAIL_BUTTON = cn(
  'pressable focus-ring relative flex min-h-18 w-full shrink-0 flex-col items-center justify-center gap-1.5 rounded-md px-1 py-2',
  'text-center text-sm leading-4 hover:bg-muted aria-pressed:bg-foreground/8 aria-pressed:font-semibold',
)

/** The categories of a shop that has no departments on its tills. It is scrolled by finger, so it acts on the click. */
export const DepartmentRail = memo(function DepartmentRail(props: DepartmentRailProps) {
  const { categories, categoryColors, selectedCategory, onSelectCategory } = props
  return (
    <nav
      aria-label="Categories"
      className="flex w-24 shrink-0 flex-col gap-1 overflow-y-auto overscroll-contain border-r bg-background p-1"
    >
      <button
        type="button"
        aria-pressed={!selectedCategory}
        className={RAIL_BUTTON}
        onClick={() => onSelectCategory(null)}
      >
        <LayoutGrid aria-hidden className="size-5" />
        All
      </button>
      {categories.map((category) => {
        const isSelected = category === selectedCategory
        const colour = categoryColors[category] ?? 'var(--primary-base)'
        return (
          <button
            key={category}
            type="button"
            title={category}
            aria-pressed={isSelected}
            className={RAIL_BUTTON}
            onClick={() => onSelectCategory(isSelected ? null : category)}
          >
            {isSelected && (
              <span
                className="absolute inset-y-2 left-0 w-1 rounded-full"
                style={{ backgroundColor: colour }}
              />
            )}
            <span className="size-5 rounded-sm" style={{ backgroundColor: colour }} />
            <span className="line-clamp-2 w-full break-words">{category}</span>
          </button>
        )
      })}
    </nav>
  )
})
