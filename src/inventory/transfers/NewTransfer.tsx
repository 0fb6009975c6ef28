/*
 * Shows the form that creates a stock transfer from two branches and optional notes. The working
 * branches are queried for the tenant and turned into one list of options, which both branch
 * fields use. useRecordForm checks the entries against transferSchema and hands them to
 * createTransfer, already bound to the tenant.
 */
import { useQuery } from '@tanstack/react-query'
import { branchOptions, workingBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { FormField } from '@/ui/fields/Form'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { createTransfer, transferSchema } from './transfers'

/** Where from and where to. The goods are put on it once it is there. */
export function NewTransfer() {
  const { context, isDemoMode } = usePortalContext()
  // The assertion skips any check, so the form must be rendered where the context already has a
  // tenant.
  const tenantId = context.tenantId!
  const { data: branches } = useQuery(workingBranchesOf(tenantId, isDemoMode))
  const form = useRecordForm({
    schema: transferSchema,
    record: {},
    save: createTransfer(tenantId),
    // The number comes from the saved record, as the form itself has no field for it.
    success: ({ transfer_number }) => ({
      title: 'Success',
      description: `Transfer ${transfer_number} created`,
    }),
    failure: 'Failed to create transfer',
  })
  // Watching both fields renders the form again on each choice, so that incomplete turns false
  // once both branches are set.
  const [from, to] = form.watch(['from_branch_id', 'to_branch_id'])
  const options = branchOptions(branches)
  return (
    <RecordForm
      form={form}
      title="Create Stock Transfer"
      saveLabel="Create Transfer"
      savingLabel="Creating..."
      incomplete={!from || !to}
    >
      <FormField control={form.control} name="from_branch_id" label="From Branch">
        {(field) => <SearchSelect {...field} options={options} placeholder="Source branch" />}
      </FormField>
      <FormField control={form.control} name="to_branch_id" label="To Branch">
        {(field) => <SearchSelect {...field} options={options} placeholder="Destination branch" />}
      </FormField>
      <FormField control={form.control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} placeholder="Notes (optional)" />}
      </FormField>
    </RecordForm>
  )
}
