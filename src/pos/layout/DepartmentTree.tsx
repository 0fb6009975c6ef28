/*
 * Draws the departments as an indented list that can be folded, selected from and, at the top
 * level, reordered. inTree flattens the hierarchy into rows with a depth, and rows below a folded
 * department are then left out. Only the folding is kept here. A selection or a swap is passed up
 * through callbacks, and leaving these out makes the list read-only.
 */
import { ArrowDown, ArrowUp, ChevronDown, ChevronRight, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { count } from '@/shared/officeText'
import { withDescendants } from '@/terminal/catalogue/catalogueView'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { iconByName } from '../buttons/buttonIcons'
import { departmentColour } from '../catalogue/categoryTiles'
import { tonedWith } from '../grid/tileColours'
import { inTree, type ListedDepartment, productsIn } from './departmentList'
import type { Department } from './posLayout'

interface DepartmentTreeProps {
  departments: readonly Department[]
  counts: ReadonlyMap<string | null, number>
  selected: string | null
  /** These two are absent for whoever may only look. */
  onSelect?: (id: string) => void
  /**
   * The first of the pair is the department being moved, the second the one it changes places
   * with.
   */
  onSwap?: (neighbours: readonly [Department, Department]) => void
}

/** The departments as tills show them, each with those below it. */
export function DepartmentTree({ departments, counts, selected, onSelect, onSwap }: DepartmentTreeProps) {
  // Ids of folded departments. An id stays in the set while a department above it is folded, so
  // opening the upper one shows the lower one still folded.
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set())
  const tree = inTree(departments)
  // withDescendants includes the department itself, which has to stay visible so that it can be
  // opened again. With A over B over C, folding A hides B and C but not A. If B is folded as well,
  // opening A brings back B and leaves C hidden.
  const hidden = new Set(
    [...folded].flatMap((id) => [...withDescendants(departments, id)].filter((each) => each !== id)),
  )
  // Only departments at depth 0 get arrows, so only these are lined up as neighbours.
  const top = tree.filter(({ depth }) => depth === 0).map(({ department }) => department)

  // delete tells whether the id was there: if so it is now unfolded, if not it is added. The copy
  // is needed because React skips the update when it is handed the same set.
  function toggle(id: string) {
    const next = new Set(folded)
    if (!next.delete(id)) next.add(id)
    setFolded(next)
  }

  return (
    <ul className="-mx-3 grid grid-cols-1">
      {tree
        .filter(({ department }) => !hidden.has(department.id))
        .map((listed) => {
          const { department } = listed
          // Compares by identity, which works because top is taken from the same tree. A nested
          // department gives -1. The check on at below keeps such a row from being offered top[0]
          // as its lower neighbour. With A, B, C on top, B is at 1, between A and C, while C has
          // none below because top[3] is undefined.
          const at = top.indexOf(department)
          // Looks at all departments and not at the visible rows, so a folded one still counts as
          // having children and keeps its arrow.
          const hasChildren = departments.some(({ parent_id }) => parent_id === department.id)
          return (
            <DepartmentTreeRow
              key={department.id}
              {...listed}
              products={productsIn(departments, department.id, counts)}
              isSelected={department.id === selected}
              onSelect={onSelect}
              isFolded={hasChildren ? folded.has(department.id) : undefined}
              onToggle={toggle}
              above={at > 0 ? top[at - 1] : undefined}
              below={at >= 0 ? top[at + 1] : undefined}
              onSwap={onSwap}
            />
          )
        })}
    </ul>
  )
}

/**
 * One row: the department and its depth as inTree lists them, with what the tree has worked out
 * about it.
 */
interface DepartmentTreeRowProps extends ListedDepartment, Pick<DepartmentTreeProps, 'onSelect' | 'onSwap'> {
  products: number
  isSelected: boolean
  /** Absent where nothing is below it. */
  isFolded?: boolean
  onToggle: (id: string) => void
  /** The top departments beside it. */
  above?: Department
  below?: Department
}

function DepartmentTreeRow(props: DepartmentTreeRowProps) {
  const { department, depth, products, isSelected, onSelect, isFolded, onToggle, above, below, onSwap } =
    props
  const { id, name, button_icon, show_on_pos } = department
  // Where no icon is found for the name, the row shows the first letter of the department instead.
  const Icon = iconByName(button_icon)
  // With isFolded absent this picks the open arrow, but the arrow is then not drawn.
  const Fold = isFolded ? ChevronRight : ChevronDown
  // Each level is indented by 1.5rem, so depth 2 starts at 3rem. The box for the folding arrow is
  // there even when empty, which keeps the item counts of all rows in line. The swap arrows appear
  // on hover or keyboard focus, and stay visible for touch, which has no hover.
  return (
    <li
      className={cn(
        'group flex min-h-row items-center gap-1 rounded-md pr-1 hover:bg-muted',
        isSelected && 'bg-foreground/7 hover:bg-foreground/7',
      )}
      style={{ paddingLeft: `${depth * 1.5}rem` }}
    >
      <button
        type="button"
        aria-pressed={isSelected}
        className="focus-ring flex min-h-row min-w-0 grow items-center gap-3 rounded-md px-3 text-left"
        disabled={!onSelect}
        onClick={() => onSelect?.(id)}
      >
        <span
          aria-hidden
          className={cn(
            'grid size-7 shrink-0 place-items-center rounded-sm font-semibold text-xs [&_svg]:size-4',
            tonedWith(departmentColour(department)),
          )}
        >
          {Icon ? <Icon /> : name.charAt(0).toUpperCase()}
        </span>
        <span className="min-w-0 truncate">{name}</span>
        {!show_on_pos && (
          <EyeOff aria-label="Hidden on POS" className="size-4 shrink-0 text-muted-foreground" />
        )}
        <span className="ml-auto shrink-0 text-muted-foreground tabular-nums">
          {products === 1 ? '1 item' : `${count(products)} items`}
        </span>
      </button>
      {onSwap && (
        <span className="flex w-18 shrink-0 justify-end opacity-0 max-sm:hidden group-focus-within:opacity-100 group-hover:opacity-100 pointer-coarse:w-24 pointer-coarse:opacity-100">
          {above && (
            <Mover icon={ArrowUp} label={`Move ${name} up`} onPress={() => onSwap([department, above])} />
          )}
          {below && (
            <Mover icon={ArrowDown} label={`Move ${name} down`} onPress={() => onSwap([department, below])} />
          )}
        </span>
      )}
      <span className="w-control-sm shrink-0">
        {isFolded !== undefined && (
          <Mover
            icon={Fold}
            label={isFolded ? `Show what is in ${name}` : `Hide what is in ${name}`}
            onPress={() => onToggle(id)}
          />
        )}
      </span>
    </li>
  )
}

/**
 * A small button with only an icon in it, so the label is what a screen reader has to go by.
 */
function Mover({ icon: Icon, label, onPress }: { icon: typeof ArrowUp; label: string; onPress: () => void }) {
  return (
    <Button
      variant="ghost"
      size="icon"
      className="size-control-sm"
      instantTouch={false}
      aria-label={label}
      onClick={onPress}
    >
      <Icon />
    </Button>
  )
}
