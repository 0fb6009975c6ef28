/*
 * Draws one branch's part of the modifier table: a tbody with one row for each item, whose first
 * row also carries the branch's name and the switch for the whole group. It shows the saved state
 * together with the unsaved change. No state is kept here: edits go up as functions that turn the
 * present change into the next one, and the parent stores the result. A reset takes a separate way
 * up, with the ids of branch and item.
 */
import { RotateCcw } from 'lucide-react'
import { memo } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { TableCell, TableRow } from '@/ui/dataTable/Table'
import { Checkbox } from '@/ui/fields/Checkbox'
import { NumberField } from '@/ui/fields/NumberField'
import { Badge } from '@/ui/figures/Badge'
import {
  type BranchModifiers,
  changeItem,
  isGroupOn,
  itemAt,
  type ModifierChange,
  type ModifierItem,
  switchGroup,
} from './branchModifiers'
import type { ListedStore } from './ListingsOfProduct'

interface BranchModifierRowsProps {
  branch: ListedStore
  items: readonly ModifierItem[]
  /**
   * Undefined for a branch without an entry among the saved ones; its items then have no reset
   * button.
   */
  stored: BranchModifiers | undefined
  /**
   * The edits of this branch that are not saved yet, undefined when there are none. An item found
   * in it has its row tinted.
   */
  change: ModifierChange | undefined
  disabled: boolean
  /**
   * Takes a function, not a finished change, so that the parent can apply it to its newest state.
   * Two edits made before the next drawing then build on each other; otherwise the later would
   * overwrite the earlier.
   */
  onChange: (branchId: string, next: (now: ModifierChange | undefined) => ModifierChange | undefined) => void
  onReset: (which: { branchId: string; itemId: string }) => void
}

function BranchModifierRowsView(props: BranchModifierRowsProps) {
  const { branch, items, stored, change, disabled, onChange, onReset } = props
  // Besides ticking the group's checkbox, this locks the availability and price of each item while
  // the group is off. The reset button doesn't depend on it.
  const isOn = isGroupOn(stored, change)
  // A screen reader needs the branch as well, because the same item names come back under each
  // branch.
  const at = (item: ModifierItem) => `${item.name}, ${branch.name}`
  return (
    <tbody>
      {items.map((item, place) => {
        const offer = itemAt(item.id, stored, change)
        // The cells for branch and group span all rows, so only the first row holds them: with 10
        // items it has six cells and the other nine have four. They set a background of their own
        // because the first row is tinted when its item is changed, and that tint would otherwise
        // show through the whole span.
        return (
          <TableRow key={item.id} className={cn(change?.items.has(item.id) && 'bg-warning/15')}>
            {place === 0 && (
              <>
                <TableCell rowSpan={items.length} className="bg-card py-2 align-top">
                  <span className="block font-medium">{branch.name}</span>
                  <span className="block text-muted-foreground text-xs">{branch.code}</span>
                </TableCell>
                <TableCell
                  rowSpan={items.length}
                  className={cn(
                    'py-3 align-top',
                    change?.isEnabled === undefined ? 'bg-card' : 'bg-warning/15',
                  )}
                >
                  <Checkbox
                    aria-label={`Group enabled: ${branch.name}`}
                    className="flex"
                    checked={isOn}
                    disabled={disabled}
                    onCheckedChange={(wanted) =>
                      onChange(branch.id, (now) => switchGroup(stored, now, wanted === true))
                    }
                  />
                </TableCell>
              </>
            )}
            <TableCell>
              <span className="flex items-center gap-2">
                {item.name}
                {item.is_default && <Badge variant="outline">Default</Badge>}
              </span>
            </TableCell>
            <TableCell>
              <Checkbox
                aria-label={`Available: ${at(item)}`}
                className="flex"
                checked={offer.is_available}
                disabled={disabled || !isOn}
                onCheckedChange={(wanted) =>
                  onChange(branch.id, (now) =>
                    changeItem(item.id, stored, now, { is_available: wanted === true }),
                  )
                }
              />
            </TableCell>
            <TableCell>
              <NumberField
                aria-label={`Price: ${at(item)}`}
                className="w-24"
                // Empty, the choice costs what it costs everywhere.
                placeholder={(item.price_adjustment ?? 0).toFixed(2)}
                value={offer.price_adjustment_override}
                disabled={disabled || !isOn}
                onValueChange={(price) =>
                  onChange(branch.id, (now) =>
                    changeItem(item.id, stored, now, { price_adjustment_override: price }),
                  )
                }
              />
            </TableCell>
            <TableCell className="w-12">
              {stored?.items.has(item.id) && (
                <Button
                  variant="ghost"
                  size="icon"
                  title="Reset to default"
                  aria-label={`Reset to default: ${at(item)}`}
                  disabled={disabled}
                  onClick={() => onReset({ branchId: branch.id, itemId: item.id })}
                >
                  <RotateCcw />
                </Button>
              )}
            </TableCell>
          </TableRow>
        )
      })}
    </tbody>
  )
}

/** Of sixty branches with ten choices each, a key in one field draws only its own branch again. */
export const BranchModifierRows = memo(BranchModifierRowsView)
