import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { activeBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { Button } from '@/ui/Button'
import { ACTIVE_COLUMN } from '@/ui/dataTable/activeColumn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { DateField } from '@/ui/fields/DateField'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { ONLY_ON_RECORD } from './onlyOnRecord'
import {
  createPricePolicy,
  POLICY_TYPES,
  type PricePolicy,
  policyPrice,
  pricePoliciesQuery,
  pricePolicySchema,
  switchPricePolicy,
  typeOf,
} from './pricePolicies'

const storeName = ({ store_id, store }: PricePolicy) => {
  if (!store_id) return 'All Stores'
  return store?.is_active ? store.name : 'Unknown'
}

const COLUMNS: DataColumn<PricePolicy>[] = [
  {
    key: 'product',
    header: 'Product',
    searchable: true,
    value: ({ product }) => (product?.is_active ? product.name : '-'),
  },
  { key: 'store', header: 'Scope', hideOnPhone: true, value: storeName },
  {
    key: 'policy_type',
    header: 'Type',
    hideOnPhone: true,
    value: ({ policy_type }) => typeOf(policy_type)?.label ?? policy_type,
  },
  { key: 'price', header: 'Price', numeric: true, width: 110, sortable: false, cell: policyPrice },
  {
    key: 'requires_approval',
    header: 'Approval',
    width: 100,
    hideOnPhone: 'entirely',
    value: ({ requires_approval }) => (requires_approval ? 'Required' : 'No'),
  },
  ACTIVE_COLUMN,
]

const REFRESHED = ['price_policies']

export default function PriceGovernancePage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <PricePolicies tenantId={tenantId} /> : null
}

function PricePolicies({ tenantId }: { tenantId: string }) {
  const { forCompany: mayChange } = useMayDecide(tenantId)
  const { data, error, refetch } = useQuery(pricePoliciesQuery(tenantId))
  const [isAdding, setAdding] = useState(false)
  const switching = useSave(switchPricePolicy, { refresh: REFRESHED })
  const actions: DataColumn<PricePolicy> = {
    key: 'actions',
    header: 'Actions',
    width: 110,
    sortable: false,
    csv: false,
    cell: (policy) => (
      <Button
        size="sm"
        variant="outline"
        disabled={switching.isPending}
        onClick={() => switching.mutate(policy)}
      >
        {policy.is_active ? 'Disable' : 'Enable'}
      </Button>
    ),
  }
  return (
    <>
      <PageHeader
        title="Price Governance"
        subtitle={ONLY_ON_RECORD}
        actions={
          mayChange && (
            <Button onClick={() => setAdding(true)}>
              <Plus /> New Policy
            </Button>
          )
        }
      />
      <DataTable
        label="Price policies"
        fill
        columns={mayChange ? [...COLUMNS, actions] : COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        empty={{
          title: 'No price policies',
          description: 'Create price locks to enforce pricing across stores',
          action: mayChange ? { label: 'New Policy', onClick: () => setAdding(true) } : undefined,
        }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)} refresh={REFRESHED}>
        <PricePolicyForm tenantId={tenantId} />
      </FormDialog>
    </>
  )
}

const NEW_POLICY = { policy_type: 'hard_lock' }

function PricePolicyForm({ tenantId }: { tenantId: string }) {
  const { data: branches = [] } = useQuery(activeBranchesOf(tenantId))
  const form = useRecordForm({
    schema: pricePolicySchema,
    record: NEW_POLICY,
    save: createPricePolicy(tenantId),
    success: 'Price policy created',
    failure: 'Failed to create policy',
  })
  const { control } = form
  const asks = typeOf(form.watch('policy_type'))?.asks ?? []
  return (
    <RecordForm form={form} title="Create Price Policy" saveLabel="Create Policy">
      <FormField control={control} name="product_id" label="Product" required>
        {(field) => <ProductSelect {...field} priced />}
      </FormField>
      <FormField control={control} name="store_id" label="Scope">
        {(field) => (
          <Select
            {...field}
            options={[
              { value: '', label: 'All Stores' },
              ...branches.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        )}
      </FormField>
      <FormField control={control} name="policy_type" label="Policy Type">
        {(field) => <Select {...field} options={POLICY_TYPES} />}
      </FormField>
      {PRICE_FIELDS.filter(({ name }) => asks.includes(name)).map(({ name, label }) => (
        <FormField key={name} control={control} name={name} label={label}>
          {(field) => <NumberField {...field} placeholder="0.00" className="w-32" />}
        </FormField>
      ))}
      <FormCheckbox control={control} name="requires_approval" label="Requires approval for override" />
      {DAY_FIELDS.filter(({ name }) => asks.includes(name)).map(({ name, label }) => (
        <FormField key={name} control={control} name={name} label={label}>
          {(field) => <DateField {...field} className="w-44" />}
        </FormField>
      ))}
    </RecordForm>
  )
}

const PRICE_FIELDS = [
  { name: 'locked_price', label: 'Locked Price (R)' },
  { name: 'min_price', label: 'Min Price' },
  { name: 'max_price', label: 'Max Price' },
] as const

const DAY_FIELDS = [
  { name: 'effective_from', label: 'Effective From' },
  { name: 'effective_until', label: 'Effective Until' },
] as const
