/*
 * Captures a new purchase order: supplier, expected date, notes and a table of lines. COLUMNS says
 * how each field of a line is edited, and some fields change the whole line: picking a product
 * merges in what productInLine returns, and picking a pack does the same with inPacksOf.
 * Quantities and costs are typed per pack, and the Units column shows what that comes to in stock
 * units. The total is worked out again from the watched lines, and createPurchaseOrder does the
 * saving.
 */
import { useQuery } from '@tanstack/react-query'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { unitsQuery } from '@/catalogue/products/units/productUnits'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { figure, money } from '@/shared/officeText'
import { SupplierPicker } from '@/suppliers/SupplierPicker'
import { suppliersOfCompany } from '@/suppliers/suppliers'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select, type SelectProps } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import type { FormValues } from '@/ui/record/formValues'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  createPurchaseOrder,
  EMPTY_LINE,
  inPacksOf,
  productInLine,
  purchaseOrderSchema,
  totalOf,
} from './purchaseOrders'

/**
 * One line as the form holds it, derived from the schema so that the two can't drift apart.
 */
type Line = FormValues<typeof purchaseOrderSchema>['items'][number]

/**
 * The pack size of goods bought singly, and the size assumed wherever a line has none.
 */
const EACH = 1

interface PackSelectProps extends Omit<SelectProps<string>, 'options' | 'value' | 'onValueChange'> {
  productId: string
  size: number
  onSize: (size: number) => void
}

/** The packs in which a product is bought, by how many stock units they hold. */
function PackSelect({ productId, size, onSize, ...props }: PackSelectProps) {
  // Waits for a product; until then Each is the only choice.
  const { data: units = [] } = useQuery({ ...unitsQuery(productId), enabled: Boolean(productId) })
  // A unit without a quantity counts as 0 and is filtered out, which is why the sort below may
  // assert that there is one. Units of 24, 12 and 1 with an inactive 6 leave ×12 and ×24, in that
  // order.
  const packs = units
    .filter((unit) => unit.is_active && (unit.quantity_per_unit ?? 0) > EACH)
    .toSorted((one, other) => one.quantity_per_unit! - other.quantity_per_unit!)
    .map((unit) => ({
      value: String(unit.quantity_per_unit),
      label: `${unit.unit_name} (×${unit.quantity_per_unit})`,
    }))
  // The pack size is the option's value, so two units of the same size would give two options with
  // one value. The filter below keeps the first of them: with a Box and a Case of 12 each, only
  // the one that comes first stays.
  const options = [{ value: String(EACH), label: 'Each' }, ...packs]
  return (
    <Select
      {...props}
      options={options.filter(
        ({ value }, place) => options.findIndex((each) => each.value === value) === place,
      )}
      value={String(size)}
      onValueChange={(chosen) => onSize(Number(chosen))}
    />
  )
}

const COLUMNS: LineColumn<Line>[] = [
  {
    name: 'product_id',
    label: 'Product',
    // Choosing a product does more than set the id: change receives other fields of the line as
    // well.
    field: (field, _line, change) => (
      <ProductSelect
        {...field}
        placeholder="Search product..."
        onProduct={(product) => change(productInLine(product))}
      />
    ),
  },
  {
    name: 'description',
    label: 'Description',
    width: 210,
    field: (field) => <Input {...field} placeholder="Description" autoComplete="off" />,
  },
  {
    name: 'pack_size',
    label: 'Pack',
    width: 140,
    // onValueChange is taken out because a new size has to go through change, which can update
    // several fields of the line together. inPacksOf gets the line with its old size still in it,
    // filled in as 1 if it was empty, so it can tell what the line is being converted from.
    field: ({ value, onValueChange: _, ...field }, line, change) => (
      <PackSelect
        {...field}
        productId={line.product_id}
        size={value ?? EACH}
        onSize={(size) => change(inPacksOf(size, { ...line, pack_size: value ?? EACH }))}
      />
    ),
  },
  {
    name: 'packs',
    label: 'Qty',
    width: 72,
    numeric: true,
    field: (field) => <NumberField {...field} placeholder="Qty" decimals={3} trimZeros />,
  },
  {
    name: 'pack_cost',
    label: 'Cost',
    width: 90,
    numeric: true,
    field: (field) => <NumberField {...field} placeholder="Cost" />,
  },
  {
    label: 'Units',
    width: 56,
    numeric: true,
    // Worked out for display and has no field name: 3 packs of 12 show 36, and an empty quantity
    // shows 0.
    text: ({ packs, pack_size }) => figure((packs ?? 0) * (pack_size ?? EACH)),
  },
]

export function PurchaseOrderForm() {
  const { context } = usePortalContext()
  const { user } = useAuth()
  // Suggestions are refreshed along with the orders, since an order just placed can bear on what
  // is still to be suggested.
  const form = useRecordForm({
    schema: purchaseOrderSchema,
    record: {},
    save: createPurchaseOrder(context, user?.id),
    success: 'Purchase order created',
    refresh: ['purchase_orders', 'outstanding_on_order', 'purchase_order_suggestions'],
  })
  // Watching items renders the form again on each change to a line, which keeps the total current.
  // Before there are any lines it is the total of an empty list.
  return (
    <RecordForm form={form} title="New Purchase Order" saveLabel="Create PO" savingLabel="Creating...">
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={form.control} name="supplier_id" label="Supplier">
          {(field) => (
            <SupplierPicker
              {...field}
              source={suppliersOfCompany(context.tenantId ?? '', context.branchId)}
            />
          )}
        </FormField>
        <FormField control={form.control} name="expected_delivery_date" label="Expected Delivery">
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
      <FormField control={form.control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <div>
        <h3 className="font-semibold">Line Items</h3>
        <FormLines control={form.control} name="items" empty={EMPTY_LINE} columns={COLUMNS} />
        <p className="mt-3 text-right font-semibold tabular-nums">
          Total: {money(totalOf(form.watch('items') ?? []))}
        </p>
      </div>
    </RecordForm>
  )
}
