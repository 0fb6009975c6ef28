import { useState } from 'react'
import { logBusinessError } from '@/core/errors/errorReporter'
import { useAuth } from '@/core/session/AuthProvider'
import type { Row } from '@/core/writes'
import { markOnboardingStep } from '@/frame/onboarding/checklist'
import { causeOf } from '@/shared/failures/failures'
import { NumberField } from '@/ui/fields/NumberField'
import { useSave } from '@/ui/record/useSave'
import { type StockField, type StockRow, updateStockField } from './stock'

interface StockFigureProps {
  row: StockRow
  field: StockField
  label: string
  onSaved: (row: Row<'branch_stock'>) => void
}

/**
 * A figure that is changed where it stands. It keeps what is typed and writes it once, on Enter or when it is left. A mere
 * visit writes nothing: a sale may have changed the quantity meanwhile.
 */
export function StockFigure({ row, field, label, onSaved }: StockFigureProps) {
  const { user } = useAuth()
  const [typed, setTyped] = useState<{ value: number | null }>()
  const stored = field === 'max_quantity' ? row[field] || null : row[field]
  const saving = useSave((value: number) => updateStockField(row.id, field, value), {
    success: { title: 'Success', description: 'Stock updated successfully' },
    failure: { title: 'Error', description: 'Failed to update stock' },
    onSaved(saved) {
      onSaved(saved)
      setTyped(undefined)
      if (user) void markOnboardingStep(user.id, 'add_stock')
    },
    onFailed(error) {
      if (causeOf(error) !== 'line') {
        void logBusinessError('STOCK_UPDATE', error, { stockId: row.id, field, value: typed?.value })
      }
      return false
    },
  })

  function write() {
    if (!typed || saving.isPending) return
    if (typed.value === stored) setTyped(undefined)
    else if ((typed.value ?? 0) >= 0) saving.mutate(typed.value ?? 0)
  }

  return (
    <NumberField
      aria-label={`${label} of ${row.product_name ?? 'Unknown Product'}`}
      // What wasn't saved stays in the field, and Enter tries it again.
      aria-invalid={saving.isError && typed ? true : undefined}
      className="h-control-sm"
      decimals={3}
      trimZeros
      min={typed ? 0 : undefined}
      placeholder={field === 'max_quantity' ? 'Optional' : undefined}
      value={typed ? typed.value : stored}
      onValueChange={(value) => setTyped({ value })}
      onBlur={write}
      onKeyDown={(event) => {
        if (event.key === 'Enter') write()
        if (event.key === 'Escape') setTyped(undefined)
      }}
    />
  )
}
