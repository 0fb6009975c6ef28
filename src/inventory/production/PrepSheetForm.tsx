import { zodResolver } from '@hookform/resolvers/zod'
import { useRef } from 'react'
import { useForm } from 'react-hook-form'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { packCost } from '@/catalogue/recipes/recipeCosts'
import { tabPath } from '@/frame/tabs/officePage'
import { counted } from '@/shared/counted'
import { dateTime, figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { State } from '@/ui/figures/State'
import { useCard } from '@/ui/ground'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import {
  EMPTY_PREP_LINE,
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

const FLAGS = [
  { name: 'is_pcon', label: 'PCON' },
  { name: 'is_bstk', label: 'BSTK' },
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
  {
    name: 'group_code',
    label: 'Group',
    width: 50,
    field: (field) => <Input {...field} autoComplete="off" placeholder="GRP" />,
  },
  ...FLAGS.map(
    ({ name, label }): LineColumn<PrepLine> => ({
      name,
      label,
      width: 30,
      field: ({ value, onValueChange, ...field }) => (
        <Checkbox
          {...field}
          checked={value}
          onCheckedChange={(ticked) => onValueChange(ticked === true)}
          className="my-2"
        />
      ),
    }),
  ),
  {
    name: 'usage_factor',
    label: 'Factor',
    width: 32,
    numeric: true,
    field: (field) => <NumberField {...field} min={0} decimals={2} trimZeros />,
  },
  ...QUANTITIES.map(
    ({ name, label }): LineColumn<PrepLine> => ({
      name,
      label,
      width: 42,
      numeric: true,
      field: (field) => <NumberField {...field} min={0} decimals={3} trimZeros placeholder="0" />,
    }),
  ),
  {
    label: 'Variance',
    width: 52,
    numeric: true,
    text: (line) => {
      const variance = varianceOf(line)
      if (variance === 0) return '0'
      return <State needs="now">{variance > 0 ? `+${figure(variance)}` : figure(variance)}</State>
    },
  },
  {
    name: 'hourly_estimate',
    label: 'AVG/H',
    width: 36,
    numeric: true,
    field: (field) => <NumberField {...field} min={0} decimals={1} placeholder="0.0" />,
  },
  { label: 'Cost', width: 64, numeric: true, text: (line) => money(varianceCost(line)) },
]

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
      <form
        className={cn('grid gap-4', useCard())}
        noValidate
        onSubmit={form.handleSubmit((values) => mutate(values.items))}
      >
        <FormLines control={form.control} name="items" empty={EMPTY_PREP_LINE} columns={COLUMNS} />
        <div className="flex items-center justify-end gap-4">
          {items.length === 0 && (
            <p className="mr-auto text-muted-foreground">No items yet. Choose a product to start.</p>
          )}
          {cost > 0 && <State needs="now">{`Variance Cost: ${money(cost)}`}</State>}
          <Button type="submit" disabled={isPending || !form.formState.isDirty}>
            {isPending ? 'Saving...' : 'Save Sheet'}
          </Button>
        </div>
      </form>
    </>
  )
}
