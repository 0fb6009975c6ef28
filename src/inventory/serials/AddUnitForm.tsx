import { useQuery } from '@tanstack/react-query'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import type { FormValues } from '@/ui/record/formValues'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { addUnit, CONDITIONS, MARKS, SHOWS_UNITS, serialProducts, unitSchema } from './unitRegister'

type Identifier = FormValues<typeof unitSchema>['identifiers'][number]

const IDENTIFIERS: LineColumn<Identifier>[] = [
  {
    name: 'value',
    label: 'Mark',
    field: (field) => (
      <Input {...field} autoComplete="off" className="font-mono" placeholder="Add identifier" />
    ),
  },
  {
    name: 'type',
    label: 'Where',
    width: 170,
    field: (field) => (
      <Select {...field} data-passed options={MARKS.map((mark) => ({ value: mark, label: mark }))} />
    ),
  },
]

/** A unit that came with no voucher, such as one that was traded in. */
export function AddUnitForm({ tenantId, branchId }: { tenantId: string; branchId: string }) {
  const { data: products } = useQuery(serialProducts(tenantId))
  const { control, ...form } = useRecordForm({
    schema: unitSchema,
    record: { condition: 'new' },
    save: addUnit(branchId),
    success: 'Unit added',
    failure: 'Failed to add unit',
    refresh: SHOWS_UNITS,
  })
  return (
    <RecordForm form={form} title="Add serial-tracked unit" saveLabel="Save unit">
      <FormField
        control={control}
        name="product_id"
        label="Product"
        required
        hint={products?.length === 0 && 'No serial-tracked products. Set tracking mode on a product first.'}
      >
        {(field) => (
          <SearchSelect
            {...field}
            placeholder="Select serial-tracked product…"
            options={(products ?? []).map(({ id, name, sku }) => ({ value: id, label: name, detail: sku }))}
          />
        )}
      </FormField>
      <FormField
        control={control}
        name="serial_number"
        label="Serial number"
        required
        hint="Stock counts the unit from now on, unless it did before."
      >
        {(field) => (
          <Input {...field} autoComplete="off" className="font-mono" placeholder="Manufacturer's serial" />
        )}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="condition" label="Condition">
          {(field) => <Select {...field} options={CONDITIONS} />}
        </FormField>
        <FormField control={control} name="cost" label="Cost (R)">
          {(field) => <NumberField {...field} min={0} />}
        </FormField>
        <FormField control={control} name="warranty_starts_at" label="Warranty start">
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="warranty_expires_at" label="Warranty expires">
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <div>
        <h3 className="font-semibold">Additional identifiers</h3>
        <p className="text-muted-foreground">
          Reg 37(1): capture every manufacturer's mark (frame, receiver, barrel, IMEI, etc.).
        </p>
        <FormLines
          control={control}
          name="identifiers"
          empty={{ type: 'frame', value: '' }}
          columns={IDENTIFIERS}
        />
      </div>
    </RecordForm>
  )
}
