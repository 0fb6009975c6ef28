/*
 * Shows the form that creates an accounting book for one store or one franchisee of a tenant. The
 * scope chosen decides which of the two pickers appears, and both draw on the same query of
 * stores. The form is watched as it is filled in, to warn when the choice touches a store that
 * already has a book.
 */
import { useQuery } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { BOOK_SCOPES, bookSchema, createBook, storesOf } from './newBook'

const MOVES_STORES =
  'What was posted in the present book stays there. Carry over stock and cash by a journal in each book.'

export function BookForm({ tenantId }: { tenantId: string }) {
  // The branch and franchisee the user is working in are chosen beforehand.
  const { branchId, franchiseeId } = usePortalContext().context
  // Until the stores have arrived the list is empty: the pickers offer nothing and no warning
  // shows.
  const { data: stores = [] } = useQuery(storesOf(tenantId))
  const form = useRecordForm({
    schema: bookSchema,
    record: { scope_type: 'branch', branch_id: branchId, franchisee_id: franchiseeId },
    save: createBook(tenantId),
    // A function, because the name of the book is known only once the form is submitted.
    success: (_, { values }) => ({
      title: 'Book created',
      description: `${values.name} created with default Chart of Accounts`,
    }),
    failure: 'Error',
    refresh: ['accounting_books', 'branches'],
  })
  const { control, watch } = form
  const [scope, storeId, ownerId] = watch(['scope_type', 'branch_id', 'franchisee_id'])
  // For a branch only the chosen store counts. For a franchisee one store with a book is enough:
  // if two of its three stores have none and the third has one, the warning shows. Under another
  // scope it doesn't.
  const isMoving = stores.some(
    ({ id, franchisee, book_id }) =>
      book_id && (scope === 'branch' ? id === storeId : scope === 'franchisee' && franchisee?.id === ownerId),
  )
  const hint = isMoving && MOVES_STORES
  // Franchisees are gathered from their stores. Keyed by id, one with three stores is offered
  // once, and stores without a franchisee add none.
  const franchisees = new Map(
    stores.flatMap(({ franchisee }) => (franchisee ? [[franchisee.id, franchisee.name] as const] : [])),
  )
  return (
    <RecordForm form={form} title="Create Accounting Book" saveLabel="Create & Seed COA">
      <FormField control={control} name="name" label="Book Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Main Branch Books" />}
      </FormField>
      <FormField control={control} name="scope_type" label="Scope">
        {(field) => <Select {...field} options={BOOK_SCOPES} />}
      </FormField>
      {scope === 'branch' && (
        <FormField control={control} name="branch_id" label="Store" required hint={hint}>
          {(field) => (
            <SearchSelect
              {...field}
              placeholder="Select a store"
              options={stores.map(({ id, name }) => ({ value: id, label: name }))}
            />
          )}
        </FormField>
      )}
      {scope === 'franchisee' && (
        <FormField control={control} name="franchisee_id" label="Franchisee" required hint={hint}>
          {(field) => (
            <SearchSelect
              {...field}
              placeholder="Select a franchisee"
              options={[...franchisees].map(([value, label]) => ({ value, label }))}
            />
          )}
        </FormField>
      )}
    </RecordForm>
  )
}
