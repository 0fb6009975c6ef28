import { Layers, Package } from 'lucide-react'
import { useState } from 'react'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { pickRange } from '@/shared/pickRange'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { ErrorState } from '@/ui/page/ErrorState'
import { Skeleton } from '@/ui/page/Skeleton'
import { Adjustment } from './Adjustment'
import { ChoiceTile } from './ChoiceTile'
import { type ComboPick, type ComboPicks, hasEnough, picksAtFirst, picksOf, useComboGroups } from './combos'
import { sumAdjustments, toggled } from './modifiers'

interface ComboDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  comboId: string
  comboName: string
  /** With VAT, before any choice that costs more. */
  comboPrice: number
  onConfirm: (picks: ComboPick[], adjustmentTotal: number) => void
}

/** Puts a combo together, one group after the other. */
export function ComboDialog({ open, onOpenChange, ...combo }: ComboDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined} className="max-w-xl">
        <ComboSteps key={combo.comboId} {...combo} onCancel={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

interface ComboStepsProps extends Omit<ComboDialogProps, 'open' | 'onOpenChange'> {
  onCancel: () => void
}

function ComboSteps({ comboId, comboName, comboPrice, onConfirm, onCancel }: ComboStepsProps) {
  const { rows: groups, isFailed, retry } = useComboGroups(comboId)
  const [at, setAt] = useState(0)
  const [changed, setPicks] = useState<ComboPicks>()
  const picks = changed ?? picksAtFirst(groups ?? [])

  const group = groups?.[at]
  const chosen = picksOf(groups ?? [], picks)
  const adjustment = sumAdjustments(chosen)
  const price = money(roundCents(comboPrice + adjustment))
  const isLast = groups !== undefined && at === groups.length - 1
  const mostItems = Math.max(...(groups ?? []).map(({ items }) => items.length), 3)

  return (
    <>
      <DialogHeader>
        <DialogTitle className="flex items-center gap-2">
          <Layers aria-hidden className="size-5 shrink-0 text-muted-foreground" />
          <span className="min-w-0 truncate">{comboName}</span>
          <span className="ml-2 shrink-0 font-normal tabular-nums">{price}</span>
        </DialogTitle>
        {group && (
          <p className="flex items-center gap-1 text-control">
            <span className="shrink-0 text-muted-foreground">
              Step {at + 1} of {groups.length}
            </span>
            <span className="truncate font-semibold">— {group.name}</span>
            <Badge
              variant={hasEnough(group, picks) ? 'secondary' : 'warning'}
              className="ml-auto shrink-0 text-sm"
            >
              {pickRange(group)}
            </Badge>
          </p>
        )}
      </DialogHeader>
      {/* As high as the longest step, so that the buttons below stay where they are; each step begins at its top. */}
      <DialogBody key={at} style={{ flexBasis: `${mostItems * 4 + 1}rem` }}>
        <div className="grid gap-2">
          {group?.items.map((item) => {
            if (item.isOff) return null
            const isPicked = picks[group.id]?.includes(item.product_id) ?? false
            return (
              <ChoiceTile
                key={item.id}
                isChosen={isPicked}
                icon={Package}
                aside={<Adjustment amount={item.price_adjustment} />}
                onClick={() =>
                  setPicks({
                    ...picks,
                    [group.id]: toggled(picks[group.id] ?? [], item.product_id, group.max_select),
                  })
                }
              >
                {item.name}
              </ChoiceTile>
            )
          })}
          {!groups && !isFailed && [0, 1, 2].map((row) => <Skeleton key={row} className="h-14" />)}
          {groups?.length === 0 && (
            <p className="text-muted-foreground">No choice groups configured for this combo.</p>
          )}
          {isFailed && (
            <ErrorState
              title="The choices could not be read"
              safe="Nothing was added to the order."
              advice="Check the connection, then try again."
              onRetry={retry}
            />
          )}
        </div>
      </DialogBody>
      <DialogFooter className="flex-row">
        <Button
          variant="outline"
          size="lg"
          className={at === 0 ? 'invisible px-5' : 'px-5'}
          onClick={() => setAt(at - 1)}
        >
          Back
        </Button>
        <Button variant="outline" size="lg" className="px-5" onClick={onCancel}>
          Cancel
        </Button>
        <Button
          size="lg"
          className="flex-1 px-3"
          disabled={!group || !hasEnough(group, picks)}
          onClick={() => (isLast ? onConfirm(chosen, adjustment) : setAt(at + 1))}
        >
          {isLast ? `Add to Order — ${price}` : 'Next'}
        </Button>
      </DialogFooter>
    </>
  )
}
