/*
 * Lists a tenant's recipe policies and lets those who may change them add, edit, enable, disable
 * or delete one. The query feeds the table, and a row click or menu entry puts a policy into
 * `opened`, which opens the form dialog. Switching and deleting skip the form and go straight to
 * their own mutations, deleting after a confirmation. These writes and the dialog name the same
 * query key to refresh, so that the table shows what was saved.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { Button } from '@/ui/Button'
import { ACTIVE_COLUMN } from '@/ui/dataTable/activeColumn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { DateField } from '@/ui/fields/DateField'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Select } from '@/ui/fields/Select'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { GovernanceListProps } from './RecipeGovernancePage'
import {
  deletePolicy,
  POLICY_TYPES,
  periodText,
  policiesQuery,
  policySchema,
  type RecipePolicy,
  savePolicy,
  switchPolicy,
} from './recipeGovernance'

/**
 * Product is null when the joined row is absent, and a dash stands in. The on and off columns turn
 * their boolean into a word through `value`, whereas version and period are built as text for the
 * cell.
 */
const COLUMNS: DataColumn<RecipePolicy>[] = [
  { key: 'product', header: 'Product', searchable: true, value: ({ product }) => product?.name ?? '-' },
  {
    key: 'policy_type',
    header: 'Policy',
    width: 170,
    hideOnPhone: true,
    // A type that POLICY_TYPES doesn't list shows its raw value instead of an empty cell:
    // "flexible" gives "Flexible", while an unknown "x" stays "x".
    value: ({ policy_type: type }) => POLICY_TYPES.find(({ value }) => value === type)?.label ?? type,
  },
  {
    key: 'is_locked',
    sortable: false,
    header: 'Locked',
    width: 80,
    hideOnPhone: true,
    value: ({ is_locked }) => (is_locked ? 'Locked' : 'Open'),
  },
  {
    key: 'allow_substitutions',
    sortable: false,
    header: 'Substitutions',
    width: 110,
    hideOnPhone: 'entirely',
    value: ({ allow_substitutions }) => (allow_substitutions ? 'Allowed' : 'No'),
  },
  {
    key: 'requires_approval',
    sortable: false,
    header: 'Approval',
    width: 90,
    hideOnPhone: 'entirely',
    value: ({ requires_approval }) => (requires_approval ? 'Required' : 'No'),
  },
  {
    key: 'current_version',
    sortable: false,
    header: 'Version',
    width: 80,
    hideOnPhone: 'entirely',
    cell: ({ current_version }) => `v${current_version}`,
  },
  {
    key: 'effective_from',
    sortable: false,
    header: 'Effective',
    width: 225,
    hideOnPhone: 'entirely',
    // The column is keyed by its first day but shows both ends, and a policy without a last day
    // ends in ∞.
    cell: ({ effective_from, effective_until }) => periodText(effective_from, effective_until),
  },
  { ...ACTIVE_COLUMN, hideOnPhone: false },
]

/**
 * Must stay equal to the first part of the key in policiesQuery. React Query matches keys by their
 * beginning, so this covers the list of whichever tenant is open.
 */
const REFRESHED = ['recipe_policies']

export function PolicyList({ tenantId, mayChange }: GovernanceListProps) {
  const { data, error, refetch } = useQuery(policiesQuery(tenantId))
  // Null means closed, 'new' an empty form, and a policy the form for that row. A single state
  // keeps "adding" and "editing" from being true together.
  const [opened, setOpened] = useState<RecipePolicy | 'new' | null>(null)
  // Without success or failure texts of its own, unlike the deletion below. It takes the whole
  // row, because the new value is the opposite of the row's `is_active`.
  const switching = useSave(switchPolicy, { refresh: REFRESHED })
  const deletion = useSave(deletePolicy, {
    success: 'Policy deleted',
    failure: 'Failed to delete policy',
    refresh: REFRESHED,
  })

  // Waits for the answer before anything is sent. Declining leaves the row and the mutation
  // untouched.
  async function remove({ id }: RecipePolicy) {
    const isAgreed = await confirm({
      title: 'Delete this recipe policy?',
      consequence: 'This cannot be undone.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(id)
  }

  const add = () => setOpened('new')
  // Without `mayChange` a row click does nothing, its menu is empty and both add buttons are gone.
  // With it, the button above the table waits until there are rows, since an empty table offers
  // the same action in its middle.
  return (
    <>
      <DataTable
        label="Recipe policies"
        fill
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={mayChange ? setOpened : undefined}
        rowMenu={(policy) =>
          mayChange
            ? [
                { label: 'Edit', onSelect: () => setOpened(policy) },
                { label: policy.is_active ? 'Disable' : 'Enable', onSelect: () => switching.mutate(policy) },
                { label: 'Delete', onSelect: () => remove(policy), destructive: true },
              ]
            : []
        }
        actions={
          mayChange &&
          data &&
          data.length > 0 && (
            <Button size="sm" onClick={add}>
              <Plus /> New Policy
            </Button>
          )
        }
        empty={{
          title: 'No recipe policies',
          description: 'Lock recipes to prevent unauthorized modifications',
          action: mayChange ? { label: 'New Policy', onClick: add } : undefined,
        }}
      />
      <FormDialog open={opened !== null} onClose={() => setOpened(null)} refresh={REFRESHED}>
        {opened && <PolicyForm tenantId={tenantId} policy={opened === 'new' ? null : opened} />}
      </FormDialog>
    </>
  )
}

/**
 * What a new policy starts with: fully locked, and approval needed for changes. It has no id, and
 * the remaining fields of policySchema are left for useRecordForm to fill.
 */
const NEW_POLICY = { policy_type: 'locked', is_locked: true, requires_approval: true }

/**
 * A null policy means creating. That one distinction picks the starting record, the title, the
 * button and the messages, while both cases share the schema and savePolicy.
 */
function PolicyForm({ tenantId, policy }: { tenantId: string; policy: RecipePolicy | null }) {
  const form = useRecordForm({
    schema: policySchema,
    record: policy ?? NEW_POLICY,
    save: savePolicy(tenantId),
    success: policy ? 'Policy updated' : 'Policy created',
    failure: policy ? 'Failed to update policy' : 'Failed to create policy',
  })
  const { control } = form
  // The dates sit side by side because policySchema checks them together, and a wrong order is
  // reported at Effective Until.
  return (
    <RecordForm
      form={form}
      title={policy ? 'Edit Recipe Policy' : 'Create Recipe Policy'}
      saveLabel={policy ? 'Update Policy' : 'Create Policy'}
    >
      <FormField control={control} name="product_id" label="Product" required>
        {(field) => <ProductSelect {...field} />}
      </FormField>
      <FormField control={control} name="policy_type" label="Policy Type">
        {(field) => <Select {...field} options={POLICY_TYPES} />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="effective_from" label="Effective From">
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="effective_until" label="Effective Until">
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
      <FormCheckbox control={control} name="is_locked" label="Recipe is locked" />
      <FormCheckbox control={control} name="allow_substitutions" label="Allow ingredient substitutions" />
      <FormCheckbox control={control} name="requires_approval" label="Requires approval for changes" />
    </RecordForm>
  )
}
