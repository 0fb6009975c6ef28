/*
 * Creates a stock issue, or shows an existing one. A new issue gets fields for type, notes and
 * lines, and saving writes it as a draft. Once it exists the same form is read-only: facts replace
 * the fields, serial numbers appear at the side, and a draft carries the button that issues it.
 */
import { ProductSelect } from '@/catalogue/ProductSelect'
import { packCost } from '@/catalogue/recipes/recipeCosts'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { day } from '@/shared/officeText'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { Facts } from '@/ui/page/Facts'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import type { FormValues } from '@/ui/record/formValues'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { IssuedUnits } from './IssuedUnits'
import { IssueStock } from './IssueStock'
import {
  createStockIssue,
  STOCK_ISSUE_REASONS,
  type StockIssue,
  stockIssueSchema,
  typeLabel,
} from './stockIssues'

/**
 * Taken from the schema, so the columns follow whatever a line is declared to hold.
 */
type Item = FormValues<typeof stockIssueSchema>['items'][number]

const COLUMNS: LineColumn<Item>[] = [
  {
    name: 'product_id',
    label: 'Product',
    // Choosing a product also sets the line's unit cost, worked out from that product. The cost
    // has no column of its own, so without this step the line would keep the 0 it starts with.
    field: (field, _item, change) => (
      <ProductSelect
        {...field}
        placeholder="Product"
        onProduct={(product) => change({ unit_cost: packCost(product) })}
      />
    ),
  },
  {
    name: 'quantity',
    label: 'Qty',
    width: 88,
    numeric: true,
    // Fractions go down to thousandths, such as 0.125. An emptied field is allowed and is written
    // as 0, while 10,000,000 or more is refused by the schema as a scanned barcode.
    field: (field) => <NumberField {...field} placeholder="Qty" decimals={3} trimZeros />,
  },
  {
    name: 'reason',
    label: 'Reason',
    width: 200,
    field: (field) => <Input {...field} placeholder="Reason" />,
  },
]

/** An issue is read-only from its creation on. */
export function StockIssueForm({ issue }: { issue: StockIssue | null }) {
  // The place decides where the issue is booked: saving throws if it lacks a tenant or a branch.
  const { context } = usePortalContext()
  const { user } = useAuth()
  // A new issue starts with a type already chosen, so it can be saved without touching that field.
  // The place and the user are bound into the save function here, and the user's id ends up as the
  // issuer.
  const form = useRecordForm({
    schema: stockIssueSchema,
    record: issue ?? { issue_type: 'staff_meal' },
    save: createStockIssue(context, user?.id),
    success: 'Stock issue created',
  })
  // Being read-only hangs on the issue existing, not on its status, so a draft's lines can't be
  // edited either; what remains open on a draft is picking serials and issuing it.
  return (
    <RecordForm
      form={form}
      title={issue?.issue_number ?? 'New Stock Issue'}
      state={issue && <State>{issue.status}</State>}
      action={issue?.status === 'draft' && <IssueStock issue={issue} />}
      readOnly={issue !== null}
      aside={issue && <IssuedUnits issue={issue} />}
      saveLabel="Create Issue"
      savingLabel="Creating..."
    >
      {issue ? (
        <Facts
          facts={[
            { label: 'Issue Type', value: typeLabel(issue.issue_type) },
            { label: 'Date', value: day(issue.created_at) },
            { label: 'By', value: issue.issuer?.full_name ?? '—' },
            { label: 'Notes', value: issue.notes ?? 'None' },
          ]}
        />
      ) : (
        <>
          <FormField control={form.control} name="issue_type" label="Issue Type">
            {(field) => <Select {...field} options={STOCK_ISSUE_REASONS} />}
          </FormField>
          <FormField control={form.control} name="notes" label="Notes">
            {(field) => <Textarea {...field} rows={2} />}
          </FormField>
        </>
      )}
      <div>
        <h3 className="font-semibold">Items</h3>
        <FormLines
          control={form.control}
          name="items"
          empty={{ product_id: '', quantity: 1, unit_cost: 0, reason: '' }}
          columns={COLUMNS}
        />
      </div>
    </RecordForm>
  )
}
