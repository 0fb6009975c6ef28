/*
 * Lets the cashier choose between a single item and the packs of a product, reports the choice and
 * closes. Where the units have been read and the product has none, the dialog stays hidden and an
 * effect chooses the single item by itself. Both ways go through `select`, so the caller sees no
 * difference between them.
 */
import { Package } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { money } from '@/shared/officeText'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { type ChosenUnit, plainItem, unitsOf, useSellUnits } from './sellUnits'

interface UnitPickerDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  productId: string
  productName: string
  /** Of a single item, with VAT. */
  basePrice: number
  onSelect: (unitName: string, unitPrice: number, quantityPerUnit: number, unitId: string) => void
}

/** A single one or a pack. A product whose packs are gone goes onto the order as a single one. */
export function UnitPickerDialog({ open, onOpenChange, onSelect, ...product }: UnitPickerDialogProps) {
  const { productId, productName, basePrice } = product
  // `rows` may still be undefined and then counts as an empty list below, so only `isSettled` can
  // tell no units from units not yet read.
  const { rows, isSettled } = useSellUnits()
  const units = unitsOf(rows ?? [], productId, basePrice)
  // Whoever adds a six-pack in the office still sells single tins.
  const choices = units.some(({ quantityPerUnit }) => quantityPerUnit === 1)
    ? units
    : [plainItem(basePrice), ...units]
  // Without `isSettled` a product with packs would go onto the order as a single item while its
  // units are still loading.
  const hasNone = open && units.length === 0 && isSettled

  function select({ unitName, unitPrice, quantityPerUnit, unitId }: ChosenUnit) {
    onSelect(unitName, unitPrice, quantityPerUnit, unitId)
    onOpenChange(false)
  }
  // Filled again on each render. The effect depends on `hasNone` alone and would otherwise call
  // `onSelect` with the price of an earlier render.
  const selectPlain = useRef(() => {})
  selectPlain.current = () => select(plainItem(basePrice))
  // Lets each opening choose once. React's strict mode runs effects twice on mount in development,
  // which would add the item twice. It goes back to false along with `hasNone`, so the next
  // opening chooses again.
  const wasSelected = useRef(false)
  useEffect(() => {
    if (hasNone && !wasSelected.current) selectPlain.current()
    wasSelected.current = hasNone
  }, [hasNone])

  return (
    <Dialog open={open && !hasNone} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined} className="max-w-md">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Package aria-hidden className="size-5 shrink-0 text-muted-foreground" />
            {productName} — Select Unit
          </DialogTitle>
        </DialogHeader>
        <DialogBody className="grid auto-rows-max content-start gap-2">
          {choices.map((unit) => (
            <button
              key={unit.unitId}
              type="button"
              className="pressable focus-ring flex min-h-16 items-center justify-between gap-3 rounded-md bg-key px-4 py-2 text-left font-medium text-lg hover:bg-key-hover"
              onClick={() => select(unit)}
            >
              <span>
                {unit.unitName} <span className="text-muted-foreground">({unit.quantityPerUnit}x)</span>
              </span>
              <span className="font-semibold tabular-nums">{money(unit.unitPrice)}</span>
            </button>
          ))}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
