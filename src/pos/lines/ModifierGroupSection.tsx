/*
 * Draws one modifier group as a heading with a hint of how many to pick, and a grid of tiles, one
 * for each item. The selection belongs to the caller: a tap or a step works out a new selection
 * with the helpers of `modifiers` and hands it to `onChange`. Tiles and quantities change only
 * when the caller passes that selection back in.
 */
import { Check, Minus, Plus } from 'lucide-react'
import { pickRange } from '@/shared/pickRange'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { Adjustment } from './Adjustment'
import { ChoiceTile } from './ChoiceTile'
import {
  isChosen,
  type ModifierSelection,
  type PosModifierGroup,
  type PosModifierItem,
  quantityBounds,
  quantityOf,
  step,
  tap,
} from './modifiers'

interface GroupProps {
  group: PosModifierGroup
  /**
   * Colours the Required badge and nothing else: a warning while true, a quiet badge with a check
   * mark once false. The tiles can be tapped either way.
   */
  isOpen: boolean
  selection: ModifierSelection
  onChange: (selection: ModifierSelection) => void
}

/**
 * `most` is capped by the number of items: max_select 5 with 3 items gives 3, and no max_select
 * gives all 3. The lower end of the hint is capped by `most` in turn, so the range can't ask for
 * more than there is. Only the hint uses it; `tap` gets the group as it is.
 */
export function ModifierGroupSection({ group, isOpen, selection, onChange }: GroupProps) {
  // A store may have switched choices off.
  const most = Math.min(group.max_select ?? group.items.length, group.items.length)
  return (
    <section aria-label={group.name} className="grid gap-2">
      <h3 className="flex items-center gap-2 font-semibold text-control">
        {group.name}
        {group.is_required && (
          <Badge variant={isOpen ? 'warning' : 'secondary'}>
            {!isOpen && <Check aria-hidden />}
            Required
          </Badge>
        )}
        <span className="ml-auto shrink-0 font-normal text-muted-foreground text-sm">
          {most === 1
            ? 'Pick 1'
            : pickRange({ min_select: Math.min(group.min_select ?? 0, most), max_select: most })}
        </span>
      </h3>
      <div className="grid gap-2 sm:grid-cols-2">
        {group.items.map((item) => (
          <div key={item.id} className="grid content-start gap-1">
            <ChoiceTile
              isChosen={isChosen(selection, item)}
              aside={<Adjustment amount={item.price_adjustment} />}
              onClick={() => onChange(tap(selection, group, item))}
            >
              {item.name}
            </ChoiceTile>
            {item.ask_quantity && (
              <QuantityQuestion
                item={item}
                isAsked={isChosen(selection, item)}
                quantity={quantityOf(selection, item)}
                onStep={(by) => onChange(step(selection, item, by))}
              />
            )}
          </div>
        ))}
      </div>
    </section>
  )
}

interface QuantityQuestionProps {
  item: PosModifierItem
  /**
   * While false the row is `invisible`, which keeps its space but takes its buttons out of reach
   * of finger and keyboard.
   */
  isAsked: boolean
  quantity: number
  /**
   * Gets the change, -1 or 1, and not the new quantity.
   */
  onStep: (by: number) => void
}

/** Its place is kept free until the item is chosen, so that the tiles below stay where they are. */
function QuantityQuestion({ item, isAsked, quantity, onStep }: QuantityQuestionProps) {
  // Both bounds can be reached themselves: with 1 and 3, minus is disabled at 1 and plus at 3.
  const { least, most } = quantityBounds(item)
  return (
    <div className={cn('flex items-center gap-1', !isAsked && 'invisible')}>
      <span className="min-w-0 flex-1 text-muted-foreground text-sm leading-4">
        {item.quantity_prompt || `How many ${item.name.toLowerCase()}?`}
      </span>
      <Button
        variant="outline"
        size="icon"
        instantTouch={false}
        aria-label={`Fewer: ${item.name}`}
        disabled={quantity <= least}
        onClick={() => onStep(-1)}
      >
        <Minus />
      </Button>
      <output className="w-8 text-center font-semibold text-lg tabular-nums">{quantity}</output>
      <Button
        variant="outline"
        size="icon"
        instantTouch={false}
        aria-label={`More: ${item.name}`}
        disabled={quantity >= most}
        onClick={() => onStep(1)}
      >
        <Plus />
      </Button>
    </div>
  )
}
