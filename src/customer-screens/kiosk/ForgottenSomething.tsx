/*
 * Offers a few extras in a dialog between the order and its payment. It holds no state: the caller
 * picks the rows, supplies the total and acts on the three ways out of a tap. Adding an extra
 * doesn't close the dialog, so the guest may take several or go on to pay.
 */
import { formatMoney } from '@/shared/money'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { ProductPicture } from './ProductPicture'
import type { MenuLook } from './useMenuLooks'

interface ForgottenSomethingProps {
  rows: readonly CatalogueRow[]
  lookOf: (row: CatalogueRow) => MenuLook
  /**
   * Shown on the pay button just as given. After an extra is added, the caller has to pass the new
   * total.
   */
  total: number
  onAdd: (row: CatalogueRow) => void
  /** Back to the order. */
  onBack: () => void
  onContinue: () => void
}

export function ForgottenSomething(props: ForgottenSomethingProps) {
  const { rows, lookOf, total, onAdd, onBack, onContinue } = props
  // The dialog is open for as long as it is rendered, so the caller removes it to close it. Any
  // other way of dismissing it, such as Escape, counts as going back to the order and never as
  // agreeing to pay.
  return (
    <Dialog open onOpenChange={onBack}>
      <DialogContent className="max-w-4xl">
        <DialogHeader>
          <DialogTitle className="text-3xl leading-9">Have you forgotten something?</DialogTitle>
          <DialogDescription className="text-lg">Add a little extra to make it perfect</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <div className="grid grid-cols-4 gap-3 portrait:grid-cols-2">
            {rows.map((row) => {
              const { tone, drawing } = lookOf(row)
              // The whole tile is the button, and "+ Add" is only a label in it. The picture has
              // its address as key, so a changed address mounts a new picture and nothing of the
              // old one's state is left.
              return (
                <button
                  key={row.id}
                  type="button"
                  className={`pressable-tile focus-ring flex h-64 flex-col rounded-xl p-3 text-left ${tone}`}
                  onClick={() => onAdd(row)}
                >
                  <ProductPicture
                    key={row.product.image_url}
                    src={row.product.image_url}
                    drawing={drawing}
                    className="mb-3 min-h-0 w-full flex-1"
                  />
                  <span className="line-clamp-2 font-semibold text-card-foreground text-lg leading-6">
                    {row.product.name}
                  </span>
                  <span className="mt-1 flex items-center justify-between text-card-foreground text-lg tabular-nums">
                    {formatMoney(row.price)}
                    <span className="rounded-full bg-foreground px-3 py-0.5 font-semibold text-background text-base">
                      + Add
                    </span>
                  </span>
                </button>
              )
            })}
          </div>
        </DialogBody>
        <div className="grid grid-cols-[1fr_1.5fr] gap-3 border-t p-4 sm:px-6">
          <Button variant="outline" className="h-18 text-lg" onClick={onBack}>
            ← Keep Browsing
          </Button>
          <Button className="h-18 text-xl tabular-nums" onClick={onContinue}>
            No thanks — Pay {formatMoney(total)} →
          </Button>
        </div>
      </DialogContent>
    </Dialog>
  )
}
