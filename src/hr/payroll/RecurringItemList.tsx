/*
 * Keeps the earnings and deductions that come back in each pay run: a table of them, a delete that
 * asks first, and a form to add one. Within the form the choices depend on each other: the type
 * decides which components are offered, and picking a bonus may fill in the end date. The values
 * saved last are held by the list and handed back to the form as its next starting point. Adding
 * and deleting refresh the same query name, so the table follows both.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { deleteRow } from '@/core/writes'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { colleaguesOf, employeeName } from '../employees/employees'
import type { HrProps } from '../hrSections'
import { usePayrollScope } from '../PayrollScopeProvider'
import {
  componentOf,
  componentsOf,
  type ItemValues,
  itemSchema,
  KINDS,
  kindOf,
  type RecurringItem,
  recurringItemsOf,
  saveItem,
} from './recurringItems'

/**
 * The employee can be null on an item, which then shows a dash. The delete question uses the same
 * text, so it names the payee just as the row does.
 */
const payeeOf = ({ employee }: RecurringItem) => (employee ? employeeName(employee) : '—')

const COLUMNS: DataColumn<RecurringItem>[] = [
  { key: 'employee', header: 'Employee', value: payeeOf, searchable: true },
  { key: 'type', header: 'Type', width: 110, value: kindOf, hideOnPhone: 'entirely' },
  { key: 'component', header: 'Component', value: componentOf, searchable: true, hideOnPhone: true },
  { key: 'amount', header: 'Amount', width: 130, numeric: true, cell: ({ amount }) => money(amount) },
  {
    key: 'start_date',
    header: 'From',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ start_date }) => day(start_date),
  },
  {
    key: 'end_date',
    header: 'To',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ end_date }) => day(end_date),
  },
]

/** What comes to the pay of an employee, or off it, in every run. */
export default function RecurringItemList({ tenantId }: HrProps) {
  const { data: items, error, refetch } = useQuery(recurringItemsOf(tenantId))
  const [isAdding, setAdding] = useState(false)
  // The next one is often the same for somebody else.
  const [last, setLast] = useState<ItemValues | null>(null)
  // Takes the whole row, so the menu can pass its item as it is, but only the id goes to the
  // delete.
  const deletion = useSave(({ id }: RecurringItem) => deleteRow('hr_recurring_items', id), {
    success: 'Deleted',
    refresh: ['hr_recurring_items'],
  })
  return (
    <>
      <DataTable
        named
        label="Recurring Earnings & Deductions"
        note="Auto-included on every pay run for the employee."
        fill
        rows={items}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        rowMenu={(item) => [
          {
            label: 'Delete',
            destructive: true,
            // Nothing is deleted until the question is answered with yes. Without the await,
            // isAgreed would be a promise, which counts as true, and the item would go at once.
            onSelect: async () => {
              const isAgreed = await confirm({
                title: 'Delete this recurring item?',
                consequence: `${payeeOf(item)}: ${componentOf(item)} of ${money(item.amount)} is no longer in the runs to come. Payslips that hold it stay.`,
                action: 'Delete',
                destructive: true,
              })
              if (isAgreed) deletion.mutate(item)
            },
          },
        ]}
        empty={{ title: 'No recurring items yet' }}
        actions={
          <Button size="sm" onClick={() => setAdding(true)}>
            <Plus />
            Add
          </Button>
        }
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <ItemForm tenantId={tenantId} last={last} onSaved={setLast} />
      </FormDialog>
    </>
  )
}

interface ItemFormProps {
  tenantId: string
  /**
   * Null until something has been added since the list was opened. It lives in the list and not in
   * the form, so it does not depend on the form staying mounted.
   */
  last: ItemValues | null
  /**
   * Gets the values of a successful save, which become last.
   */
  onSaved: (values: ItemValues) => void
}

/**
 * Asks for one item. Who can be picked is narrowed by the user's rights, and the components by the
 * chosen type. Both selects wrap the field's own change handler to adjust another field in the
 * same step.
 */
function ItemForm({ tenantId, last, onSaved }: ItemFormProps) {
  // Asked per employee with the branch that person belongs to, so somebody who may pay staff in
  // one store is not offered the people of another.
  const { holds } = usePayrollScope()
  const ownId = useAuth().user?.id
  // Nobody else could change theirs.
  const mayChangeOwn = useMayDecide(tenantId).forCompany
  // Both queries start out undefined. The empty defaults let the form open with empty choices,
  // which fill once the answers are there.
  const { data: colleagues = [] } = useQuery(colleaguesOf(tenantId))
  const { data: components } = useQuery(componentsOf(tenantId))
  // Starts from everything that was saved last, or else as an earning from today. After a
  // deduction from 2027-03-01, the next form opens as a deduction from 2027-03-01 too.
  const form = useRecordForm({
    schema: itemSchema,
    record: last ?? { kind: 'earning', start_date: sastDateString() },
    save: saveItem(tenantId),
    success: 'Added',
    refresh: ['hr_recurring_items'],
    // The first argument is not needed here; the values are what the next form starts from.
    onSaved: (_, { values }) => onSaved(values),
  })
  const { control, setValue, watch } = form
  // Calling watch renders the form again when the type changes, so the offered components follow
  // it. They are an empty list while loading or where the type has none.
  const offered = components?.[watch('kind')] ?? []
  // Three conditions have to hold: the employee is active, the user may pay staff in that branch,
  // and it is not the user's own record unless mayChangeOwn allows it. A user with the right for
  // one store thus sees its active people without themselves.
  const paid = colleagues.filter(
    ({ is_active, branch_id, user_id }) =>
      is_active && holds('pay_staff', branch_id) && (mayChangeOwn || user_id !== ownId),
  )
  return (
    <RecordForm form={form} title="Add Recurring Item">
      <FormField control={control} name="employee_id" label="Employee" required>
        {(field) => (
          <SearchSelect
            {...field}
            placeholder="Pick employee"
            options={paid.map(({ id, first_name, last_name, employee_number }) => ({
              value: id,
              label: `${last_name}, ${first_name} (${employee_number})`,
            }))}
          />
        )}
      </FormField>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <FormField control={control} name="kind" label="Type">
          {({ onValueChange, ...field }) => (
            <Select
              {...field}
              options={KINDS}
              onValueChange={(next) => {
                // The handler was taken out of the field's props and replaced, so it has to be
                // called here, or the form would never learn of the new type.
                onValueChange(next)
                // The chosen component belongs to the former type and is no longer offered.
                // Emptied, the required field has to be picked again, so a deduction is not saved
                // with the component of an earning.
                setValue('component_id', '', { shouldDirty: true })
              }}
            />
          )}
        </FormField>
        <FormField control={control} name="component_id" label="Component" required>
          {({ onValueChange, ...field }) => (
            <Select
              {...field}
              placeholder="Pick component"
              options={offered.map(({ id, label }) => ({ value: id, label }))}
              onValueChange={(next) => {
                // Called first for the same reason as with the type: this function stands in place
                // of the field's own handler.
                onValueChange(next)
                // Without an end it would come with every run from now on.
                const isOnce = offered.some(({ id, code }) => id === next && code === 'BONUS')
                // An end date that is already there is kept. With a start of 2027-03-01 and no
                // end, picking the bonus sets the end to 2027-03-01, so the item covers that
                // single day.
                if (isOnce && !watch('end_date'))
                  setValue('end_date', watch('start_date'), { shouldDirty: true })
              }}
            />
          )}
        </FormField>
      </div>
      <FormField
        control={control}
        name="amount"
        label="Amount"
        required
        hint="For each pay run. Below zero, it takes back what was too much."
      >
        {(field) => <NumberField {...field} prefix="R" />}
      </FormField>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <FormField control={control} name="start_date" label="Start Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField
          control={control}
          name="end_date"
          label="End Date (optional)"
          hint="For a bonus, the start date again: it then comes once."
        >
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
    </RecordForm>
  )
}
