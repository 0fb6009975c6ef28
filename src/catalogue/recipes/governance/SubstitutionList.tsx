/*
 * Lists which ingredient may replace which, and takes a rule from request to decision. The form
 * files a rule as pending, and the row menu then offers to approve or reject it; a decided rule
 * can still be deleted. Table, mutations and dialog share one query key, so a change shows up in
 * the list after saving. Those who may not change anything see the same table without menu entries
 * or add buttons.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { GovernanceListProps } from './RecipeGovernancePage'
import {
  type Decision,
  decideSubstitution,
  deleteSubstitution,
  periodText,
  requestSubstitution,
  type Substitution,
  substitutionSchema,
  substitutionsQuery,
} from './recipeGovernance'

/**
 * Shows a dash where the product is missing. The SKU beside it is then simply left out, as React
 * draws nothing for undefined.
 */
function Named({ product }: { product: Substitution['original'] }) {
  return (
    <>
      {product?.name ?? '-'} <span className="text-muted-foreground text-xs">{product?.sku}</span>
    </>
  )
}

/**
 * Both product columns give the bare name as `value` and draw name and SKU in `cell`, so the value
 * stays plain text while the screen shows more.
 */
const COLUMNS: DataColumn<Substitution>[] = [
  {
    key: 'original',
    header: 'Original',
    searchable: true,
    value: ({ original }) => original?.name ?? '-',
    cell: ({ original }) => <Named product={original} />,
  },
  {
    key: 'arrow',
    header: '→',
    width: 40,
    sortable: false,
    csv: false,
    hideOnPhone: 'entirely',
    // Decoration between the two products. It holds no data, hence no sorting and no place in the
    // CSV.
    cell: () => '→',
  },
  {
    key: 'substitute',
    header: 'Substitute',
    searchable: true,
    hideOnPhone: true,
    value: ({ substitute }) => substitute?.name ?? '-',
    cell: ({ substitute }) => <Named product={substitute} />,
  },
  {
    key: 'max_substitution_ratio',
    sortable: false,
    header: 'Ratio',
    width: 80,
    hideOnPhone: 'entirely',
    // Units of substitute to one unit of original: 1.2 reads "1.2:1".
    cell: ({ max_substitution_ratio }) => `${max_substitution_ratio}:1`,
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    // A pending rule is the one still waiting for somebody, so it alone is marked as needing
    // attention. The text is the stored status itself.
    cell: ({ status }) => <State needs={status === 'pending' ? 'soon' : undefined}>{status}</State>,
  },
  {
    key: 'effective_from',
    sortable: false,
    header: 'Effective',
    width: 225,
    hideOnPhone: 'entirely',
    // The last day is called `effective_to` here, but `effective_until` on policies. Both go
    // through the same periodText.
    cell: ({ effective_from, effective_to }) => periodText(effective_from, effective_to),
  },
  { key: 'notes', header: 'Notes', hideOnPhone: 'entirely', value: ({ notes }) => notes || '-' },
]

/**
 * Has to match the start of the key in substitutionsQuery, or the list would keep showing the old
 * rows after a save.
 */
const REFRESHED = ['approved_substitutions']

export function SubstitutionList({ tenantId, mayChange }: GovernanceListProps) {
  const { data, error, refetch } = useQuery(substitutionsQuery(tenantId))
  // A plain boolean is enough: rules are added, decided and deleted here, but not edited, so there
  // is no row to remember.
  const [isAdding, setAdding] = useState(false)
  const decision = useSave(decideSubstitution, {
    // The status completes the sentence, giving "Substitution approved" or "Substitution
    // rejected". A new status has to read well in that place.
    success: ({ status }) => `Substitution ${status}`,
    failure: 'Failed to update',
    refresh: REFRESHED,
  })
  const deletion = useSave(deleteSubstitution, {
    success: 'Substitution deleted',
    failure: 'Failed to delete substitution',
    refresh: REFRESHED,
  })

  // Takes the products along with the id so that the question can name the pair, as in "Butter →
  // Margarine". The deletion itself needs the id alone.
  async function remove({ id, original, substitute }: Substitution) {
    const isAgreed = await confirm({
      title: 'Delete this substitution rule?',
      consequence: `${original?.name ?? '-'} → ${substitute?.name ?? '-'}`,
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(id)
  }

  // Returns a handler instead of acting. The menu is built while rendering, and a direct call to
  // mutate there would decide the rule as soon as its row was drawn.
  const decide = (id: string, status: Decision['status']) => () => decision.mutate({ id, status })
  const add = () => setAdding(true)
  // For a rule that is no longer pending the first two menu entries become false and Delete
  // remains. This mirrors decideSubstitution, which expects the stored status to be pending. The
  // add button above the table appears once there are rows; before that the empty state carries
  // it.
  return (
    <>
      <DataTable
        label="Approved Substitutions"
        named
        fill
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        rowMenu={(rule) =>
          mayChange
            ? [
                rule.status === 'pending' && { label: 'Approve', onSelect: decide(rule.id, 'approved') },
                rule.status === 'pending' && { label: 'Reject', onSelect: decide(rule.id, 'rejected') },
                { label: 'Delete', onSelect: () => remove(rule), destructive: true },
              ]
            : []
        }
        actions={
          mayChange &&
          data &&
          data.length > 0 && (
            <Button size="sm" onClick={add}>
              <Plus /> New Substitution
            </Button>
          )
        }
        empty={{
          title: 'No substitution rules defined',
          description: 'Define which ingredients can replace others in recipes',
          action: mayChange ? { label: 'New Substitution', onClick: add } : undefined,
        }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)} refresh={REFRESHED}>
        <SubstitutionForm tenantId={tenantId} />
      </FormDialog>
    </>
  )
}

/**
 * The ratio starts at one for one. Emptying the field is allowed, as the schema takes null and
 * requestSubstitution puts 1 in its place.
 */
function SubstitutionForm({ tenantId }: { tenantId: string }) {
  const form = useRecordForm({
    schema: substitutionSchema,
    record: { max_substitution_ratio: 1 },
    save: requestSubstitution(tenantId),
    success: 'Substitution request created',
    failure: 'Failed to create substitution',
  })
  const { control } = form
  // Watching the original redraws the form when it changes, so the second select can leave that
  // product out. The schema still compares the two, because the original may be changed after the
  // substitute was picked.
  return (
    <RecordForm form={form} title="New Substitution Rule" saveLabel="Submit for Approval">
      <FormField control={control} name="original_product_id" label="Original Ingredient" required>
        {(field) => <ProductSelect {...field} placeholder="Select original" />}
      </FormField>
      <FormField control={control} name="substitute_product_id" label="Substitute Ingredient" required>
        {(field) => (
          <ProductSelect
            {...field}
            placeholder="Select substitute"
            except={form.watch('original_product_id')}
          />
        )}
      </FormField>
      <FormField
        control={control}
        name="max_substitution_ratio"
        label="Max Substitution Ratio (substitute:original)"
        hint="e.g. 1.2 means use 1.2 units of substitute per 1 unit of original"
      >
        {(field) => <NumberField {...field} min={0.1} trimZeros className="w-32" />}
      </FormField>
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} placeholder="Reason for substitution..." />}
      </FormField>
    </RecordForm>
  )
}
