import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { ComboDialog } from '../lines/ComboDialog'
import { comboLine, inUnit, withModifiers } from '../lines/chosenLine'
import { ModifierDialog } from '../lines/ModifierDialog'
import type { PosModifierGroup } from '../lines/modifiers'
import { UnitPickerDialog } from '../lines/UnitPickerDialog'
import { ScanToSellDialog, type ScanToSellDialogProps } from './ScanToSellDialog'
import type { ProductAdd } from './useProductAdd'

interface AddDialogsProps {
  adding: ProductAdd
  catalogue: readonly CatalogueRow[]
  tenantId: string | null | undefined
  branchId: string | null | undefined
  allowWithoutScan: ScanToSellDialogProps['allowWithoutScan']
}

/** What is asked between the press of a tile and the line on the order, one question at a time. */
export function AddDialogs({ adding, catalogue, tenantId, branchId, allowWithoutScan }: AddDialogsProps) {
  const { step, close, add, addScanned, askModifiers, pressChecked } = adding
  if (!step) return null
  const shown = { open: true, onOpenChange: (open: boolean) => void (open || close(step.ask)) }

  switch (step.ask) {
    case 'scan':
      return (
        <ScanToSellDialog
          {...shown}
          product={step.row.product}
          catalogue={catalogue}
          tenantId={tenantId}
          branchId={branchId}
          allowWithoutScan={allowWithoutScan}
          onConfirmed={(scanned) => {
            close('scan')
            if (scanned) addScanned(scanned)
            else pressChecked(step.row)
          }}
        />
      )
    case 'unit':
      return (
        <UnitPickerDialog
          {...shown}
          productId={step.line.productId}
          productName={step.line.name}
          basePrice={step.line.price}
          onSelect={(unitName, unitPrice, quantityPerUnit, unitId) =>
            askModifiers(inUnit(step.line, { unitName, unitPrice, quantityPerUnit, unitId }))
          }
        />
      )
    case 'modifiers':
      return (
        <ModifierDialog
          {...shown}
          productId={step.line.productId}
          productName={step.line.name}
          basePrice={step.line.price}
          branchId={branchId}
          initialGroups={step.line.modifierGroups as PosModifierGroup[] | undefined}
          initialRemovableIngredients={step.line.removableIngredients}
          onConfirm={(choices, _, note, removed) => add(withModifiers(step.line, choices, note, removed))}
        />
      )
    case 'combo':
      return (
        <ComboDialog
          {...shown}
          comboId={step.combo.id}
          comboName={step.combo.name}
          comboPrice={step.combo.price}
          onConfirm={(picks) => {
            add(comboLine(step.combo, picks))
            close('combo')
          }}
        />
      )
  }
}
