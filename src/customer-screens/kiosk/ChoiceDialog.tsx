/*
 * Asks the guest for the choices a product needs before it can join the order. It shows itself
 * only while the adding process stands at its modifiers step, and hands the finished line to
 * onAdd.
 */
import type { ProductAdd } from '@/pos/grid/useProductAdd'
import { withModifiers } from '@/pos/lines/chosenLine'
import { ModifierDialog } from '@/pos/lines/ModifierDialog'
import type { PosModifierGroup } from '@/pos/lines/modifiers'
import type { NewCartLine } from '@/sale/cart/cartLine'
import type { KioskLine } from './kioskOrder'

interface ChoiceDialogProps {
  adding: ProductAdd
  branchId: string
  /**
   * The choices go along as they were picked, beside the line that withModifiers has made from
   * them.
   */
  onAdd: (line: NewCartLine & Pick<KioskLine, 'choices'>) => void
}

/** Milk, size, no onion: what the cashier asks at the till, the guest is asked here. */
export function ChoiceDialog({ adding: { step, close }, branchId, onAdd }: ChoiceDialogProps) {
  if (step?.ask !== 'modifiers') return null
  const { line } = step
  // Only closing is passed on to the adding process; a report that the dialog has opened does
  // nothing.
  return (
    <ModifierDialog
      open
      onOpenChange={(open) => void (open || close('modifiers'))}
      productId={line.productId}
      productName={line.name}
      basePrice={line.price}
      branchId={branchId}
      initialGroups={line.modifierGroups as PosModifierGroup[] | undefined}
      initialRemovableIngredients={line.removableIngredients}
      onConfirm={(choices, _, note, removed) =>
        onAdd({ ...withModifiers(line, choices, note, removed), choices })
      }
    />
  )
}
