import { zodResolver } from '@hookform/resolvers/zod'
import { useState } from 'react'
import { useForm } from 'react-hook-form'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { packCost } from '@/catalogue/recipes/recipeCosts'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { newId } from '@/shared/ids'
import { figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/EmptyState'
import { NumberField } from '@/ui/NumberField'
import { PageHeader } from '@/ui/PageHeader'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { Select } from '@/ui/Select'
import { State } from '@/ui/State'
import {
  PREP_SHEET_TYPES,
  type PrepLine,
  type PrepSheet,
  prepLinesSchema,
  savePrepSheet,
  varianceCost,
  varianceOf,
} from './prepSheets'

const QUANTITIES = [
  { name: 'opening_qty', label: 'Opening' },
  { name: 'prepared_qty', label: 'Prepared' },
  { name: 'issued_qty', label: 'Issued' },
  { name: 'wasted_qty', label: 'Wasted' },
  { name: 'closing_qty', label: 'Closing' },
] as const

const COLUMNS: LineColumn<PrepLine>[] = [
  {
    name: 'product_id',
    label: 'Product',
    field: (field, _line, change) => (
      <ProductSelect
        {...field}
        placeholder="Product"
        onProduct={(product) => change({ unit_cost: packCost(product) })}
      />
    ),
  },
  ...QUANTITIES.map(
    ({ name, label }): LineColumn<PrepLine> => ({
      name,
      label,
      width: 76,
      numeric: true,
      field: (field) => <NumberField {...field} min={0} decimals={3} trimZeros placeholder="0" />,
    }),
  ),
  {
    label: 'Variance',
    width: 76,
    numeric: true,
    text: (line) => {
      const variance = varianceOf(line)
      if (variance === 0) return '0'
      return <State needs="now">{variance > 0 ? `+${figure(variance)}` : figure(variance)}</State>
    },
  },
  { label: 'Cost', width: 84, numeric: true, text: (line) => money(varianceCost(line)) },
]

const EMPTY = {
  product_id: '',
  opening_qty: null,
  prepared_qty: null,
  issued_qty: null,
  wasted_qty: null,
  closing_qty: null,
  unit_cost: 0,
}

export default function PrepSheetsPage() {
  const { tenantId, branchId } = usePortalContext().context
  const [type, setType] = useState(PREP_SHEET_TYPES[0]!.value)
  const [sheet, setSheet] = useState<PrepSheet | null>(null)
  const { mutate, isPending } = useSave((created: PrepSheet) => savePrepSheet(created, []), {
    success: 'Sheet created — add items below',
    failure: 'Failed to create sheet',
    onSaved: (_, created) => setSheet(created),
  })
  function create() {
    if (tenantId && branchId) {
      mutate({ id: newId(), tenantId, branchId, type, startedAt: new Date().toISOString() })
    }
  }
  return (
    <>
      <PageHeader
        title="Prep & Count Sheets"
        actions={
          <>
            <Select
              aria-label="Kind of sheet"
              className="w-48 max-sm:w-36"
              options={PREP_SHEET_TYPES}
              value={type}
              disabled={sheet !== null}
              onValueChange={setType}
            />
            <Button disabled={sheet !== null || isPending} onClick={create}>
              New Sheet
            </Button>
          </>
        }
      />
      {sheet ? (
        <Sheet sheet={sheet} />
      ) : (
        <EmptyState
          title="Daily portioning tracker"
          description="What was there at opening, what was prepared, issued and wasted, and what is left at closing. It changes no stock."
        />
      )}
    </>
  )
}

function Sheet({ sheet }: { sheet: PrepSheet }) {
  const form = useForm<{ items: PrepLine[] }>({
    resolver: zodResolver(prepLinesSchema),
    defaultValues: { items: [] },
  })
  const { letGo } = useLeaveGuard(form.formState.isDirty)
  const { mutate, isPending } = useSave((items: PrepLine[]) => savePrepSheet(sheet, items), {
    success: (_, items) => `Prep sheet saved: ${items.length === 1 ? '1 item' : `${items.length} items`}`,
    failure: 'Save failed',
    onSaved(_, items) {
      // Somebody may have typed on meanwhile.
      form.reset({ items }, { keepValues: true })
      letGo()
    },
  })
  const items = form.watch('items')
  const cost = items.reduce((sum, line) => sum + varianceCost(line), 0)
  return (
    <form className="grid gap-4" noValidate onSubmit={form.handleSubmit((values) => mutate(values.items))}>
      <FormLines control={form.control} name="items" empty={EMPTY} columns={COLUMNS} />
      <div className="flex items-center justify-end gap-4">
        {cost > 0 && <State needs="now">{`Variance Cost: ${money(cost)}`}</State>}
        <Button type="submit" disabled={isPending || items.length === 0}>
          {isPending ? 'Saving...' : 'Save Sheet'}
        </Button>
      </div>
    </form>
  )
}
