import { zodResolver } from '@hookform/resolvers/zod'
import { useRef } from 'react'
import { useForm } from 'react-hook-form'
import { tabPath } from '@/backoffice/tabs/officePage'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { packCost } from '@/catalogue/recipes/recipeCosts'
import { counted } from '@/shared/counted'
import { dateTime, figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { NumberField } from '@/ui/NumberField'
import { PageHeader } from '@/ui/PageHeader'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { State } from '@/ui/State'
import {
  type OpenPrepSheet,
  type PrepLine,
  prepLinesSchema,
  savePrepLines,
  sheetTypeLabel,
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

export function PrepSheetForm({ sheet }: { sheet: OpenPrepSheet }) {
  const form = useForm<{ items: PrepLine[] }>({
    resolver: zodResolver(prepLinesSchema),
    defaultValues: { items: sheet.items },
  })
  const { letGo } = useLeaveGuard(form.formState.isDirty)
  const saved = useRef(sheet.items)
  const { mutate, isPending } = useSave(
    (items: PrepLine[]) => savePrepLines(sheet.id, items, saved.current),
    {
      success: (_, items) => ({ title: 'Prep sheet saved', description: counted(items.length, 'item') }),
      failure: 'Save failed',
      refresh: ['prep_sheets'],
      onSaved(_, items) {
        saved.current = items
        // Somebody may have typed on meanwhile.
        form.reset({ items }, { keepValues: true })
        letGo()
      },
    },
  )
  const items = form.watch('items')
  const cost = items.reduce((sum, line) => sum + varianceCost(line), 0)
  return (
    <>
      <PageHeader
        back={{ to: tabPath('prep-sheets'), label: 'Prep & Count Sheets' }}
        title={sheetTypeLabel(sheet.sheet_type)}
        subtitle={dateTime(sheet.created_at)}
      />
      <form className="grid gap-4" noValidate onSubmit={form.handleSubmit((values) => mutate(values.items))}>
        <FormLines control={form.control} name="items" empty={EMPTY} columns={COLUMNS} />
        <div className="flex items-center justify-end gap-4">
          {cost > 0 && <State needs="now">{`Variance Cost: ${money(cost)}`}</State>}
          <Button type="submit" disabled={isPending || !form.formState.isDirty}>
            {isPending ? 'Saving...' : 'Save Sheet'}
          </Button>
        </div>
      </form>
    </>
  )
}
