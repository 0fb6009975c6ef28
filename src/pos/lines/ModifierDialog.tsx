import { useQuery } from '@tanstack/react-query'
import { Check } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Textarea } from '@/ui/fields/Textarea'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { ChoiceTile } from './ChoiceTile'
import { ModifierGroupSection } from './ModifierGroupSection'
import {
  choicesOf,
  defaultSelection,
  type ModifierChoice,
  openQuestions,
  type PosModifierGroup,
  sumAdjustments,
} from './modifiers'
import { type ProductChoices, readProductChoices } from './readModifiers'

const NOTE_LENGTH = 200

interface ModifierDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  productId: string
  productName: string
  /** Of the line before anything is chosen, with VAT. */
  basePrice: number
  branchId?: string | null
  /** As the catalogue has them. Without either list the dialog looks them up. */
  initialGroups?: PosModifierGroup[]
  initialRemovableIngredients?: string[]
  onConfirm: (
    choices: ModifierChoice[],
    adjustmentTotal: number,
    note?: string,
    removedIngredients?: string[],
  ) => void
}

/** How the guest wants it. Mounted for one product; a product with nothing to choose goes onto the order by itself. */
export function ModifierDialog({ open, onOpenChange, onConfirm, ...product }: ModifierDialogProps) {
  const { productId, productName, branchId, initialGroups, initialRemovableIngredients } = product
  const isGiven = Boolean(initialGroups || initialRemovableIngredients)
  const read = useQuery({
    queryKey: ['product-choices', productId, branchId],
    queryFn: () => readProductChoices(productId, branchId ?? undefined),
    enabled: open && !isGiven,
    gcTime: 0,
  })
  const choices = isGiven
    ? { groups: initialGroups ?? [], removable: initialRemovableIngredients ?? [] }
    : read.data
  const isPlain = choices !== undefined && choices.groups.length + choices.removable.length === 0

  const confirm: ModifierDialogProps['onConfirm'] = (...result) => {
    onConfirm(...result)
    onOpenChange(false)
  }
  const confirmPlain = useRef(confirm)
  confirmPlain.current = confirm
  const wasConfirmed = useRef(false)
  useEffect(() => {
    if (!open) wasConfirmed.current = false
    if (!open || !isPlain || wasConfirmed.current) return
    wasConfirmed.current = true
    confirmPlain.current([], 0)
  }, [open, isPlain])

  return (
    <Dialog open={open && !isPlain} onOpenChange={onOpenChange}>
      <DialogContent className={choices ? 'max-w-2xl' : 'max-w-sm'}>
        <DialogHeader>
          <DialogTitle>{productName}</DialogTitle>
          <DialogDescription>
            {choices ? 'Customize your order' : 'Loading modifiers for this item…'}
          </DialogDescription>
        </DialogHeader>
        {choices ? (
          <ChoiceForm key={productId} basePrice={product.basePrice} {...choices} onConfirm={confirm} />
        ) : (
          <DialogBody className="text-muted-foreground">Loading modifiers…</DialogBody>
        )}
      </DialogContent>
    </Dialog>
  )
}

interface ChoiceFormProps extends ProductChoices, Pick<ModifierDialogProps, 'basePrice' | 'onConfirm'> {}

function ChoiceForm({ groups, removable, basePrice, onConfirm }: ChoiceFormProps) {
  const [selection, setSelection] = useState(() => defaultSelection(groups))
  const [removed, setRemoved] = useState<string[]>([])
  const [note, setNote] = useState('')
  const choices = choicesOf(groups, selection)
  const adjustment = sumAdjustments(choices)
  const open = openQuestions(groups, selection)

  return (
    <>
      <DialogBody className="grid content-start gap-5">
        {removable.length > 0 && (
          <Ingredients
            names={removable}
            removed={removed}
            onToggle={(name) =>
              setRemoved(
                removed.includes(name) ? removed.filter((other) => other !== name) : [...removed, name],
              )
            }
          />
        )}
        {groups.map((group) => (
          <ModifierGroupSection
            key={group.id}
            group={group}
            isOpen={open.includes(group)}
            selection={selection}
            onChange={setSelection}
          />
        ))}
        <div className="grid gap-2">
          <label htmlFor="special-instructions" className="font-semibold text-control">
            Special Instructions
          </label>
          <Textarea
            id="special-instructions"
            className="field-sizing-fixed h-18 min-h-0 resize-none"
            placeholder="e.g. No salt, extra crispy, allergic to nuts..."
            value={note}
            onValueChange={(text) => setNote(text.slice(0, NOTE_LENGTH))}
          />
          <p className="text-right text-muted-foreground text-xs tabular-nums">
            {note.length}/{NOTE_LENGTH}
          </p>
        </div>
      </DialogBody>
      <DialogFooter className="flex-row items-center justify-between">
        <div className="shrink-0">
          <p className="text-muted-foreground text-sm">Total</p>
          <p className="font-bold text-2xl tabular-nums leading-7">
            {money(roundCents(basePrice + adjustment))}
          </p>
        </div>
        <p className="min-w-0 flex-1 text-right text-sm text-warning">
          {open[0] && `Choose: ${open[0].name}`}
        </p>
        <Button
          size="lg"
          disabled={open.length > 0}
          onClick={() =>
            onConfirm(choices, adjustment, note.trim() || undefined, removed.length > 0 ? removed : undefined)
          }
        >
          Add to Order
        </Button>
      </DialogFooter>
    </>
  )
}

interface IngredientsProps {
  names: string[]
  removed: string[]
  onToggle: (name: string) => void
}

function Ingredients({ names, removed, onToggle }: IngredientsProps) {
  return (
    <section aria-label="Ingredients" className="grid gap-2">
      <h3 className="flex items-center font-semibold text-control">
        Ingredients
        <span className="ml-auto font-normal text-muted-foreground text-sm">Tap to remove</span>
      </h3>
      <div className="grid grid-cols-2 gap-2">
        {names.map((name) => (
          <ChoiceTile
            key={name}
            isChosen={removed.includes(name)}
            removes
            icon={Check}
            onClick={() => onToggle(name)}
          >
            {name}
          </ChoiceTile>
        ))}
      </div>
    </section>
  )
}
