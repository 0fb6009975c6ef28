import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { deleteRow, saveRow } from '@/core/writes'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { ClientPanelProps } from './clientCards'
import { ADDRESS_TYPES, type Address, addressesOf, addressSchema, addressText, HOME } from './clientRecords'

const QUERIES = ['client_addresses']
const NEW_ADDRESS = { address_type: 'billing', country: HOME, is_default: true }

const COLUMNS: DataColumn<Address>[] = [
  {
    key: 'address_type',
    header: 'Type',
    width: 110,
    value: ({ address_type }) =>
      ADDRESS_TYPES.find(({ value }) => value === address_type)?.label ?? address_type,
  },
  {
    key: 'address',
    header: 'Address',
    value: addressText,
    cell: (address) => addressText(address) || '—',
    hideOnPhone: true,
  },
  {
    key: 'delivery_instructions',
    header: 'Delivery instructions',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ delivery_instructions }) => delivery_instructions || '—',
  },
  {
    key: 'is_default',
    header: 'Default',
    width: 100,
    cell: ({ is_default }) => is_default && <State>Default</State>,
  },
]

export function Addresses({ clientId, tenantId }: ClientPanelProps) {
  const { mayManage } = useMayManage('manage_customers', tenantId)
  const { data, error, refetch } = useQuery(addressesOf(clientId))
  const [opened, open] = useState<Address | 'new' | null>(null)
  const removal = useSave((id: string) => deleteRow('client_addresses', id), {
    success: 'Address deleted',
    refresh: QUERIES,
  })

  async function remove(address: Address) {
    const isAgreed = await confirm({
      title: 'Delete address?',
      consequence: addressText(address),
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) removal.mutate(address.id)
  }

  return (
    <Section
      title="Addresses"
      action={
        mayManage && (
          <Button size="sm" variant="outline" onClick={() => open('new')}>
            <Plus />
            Add
          </Button>
        )
      }
    >
      <DataTable
        label="Addresses"
        name="addresses"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        file={false}
        onRowClick={mayManage ? open : undefined}
        rowMenu={
          mayManage
            ? (address) => [
                { label: 'Edit', onSelect: () => open(address) },
                { label: 'Delete', destructive: true, onSelect: () => void remove(address) },
              ]
            : undefined
        }
        empty={{ title: 'No addresses.' }}
      />
      <FormDialog open={opened !== null} onClose={() => open(null)}>
        {opened && (
          <AddressForm
            owner={{ tenant_id: tenantId, client_id: clientId }}
            address={opened === 'new' ? null : opened}
          />
        )}
      </FormDialog>
    </Section>
  )
}

interface AddressFormProps {
  owner: { tenant_id: string; client_id: string }
  address: Address | null
}

function AddressForm({ owner, address }: AddressFormProps) {
  const { control, ...form } = useRecordForm({
    schema: addressSchema,
    record: address ?? NEW_ADDRESS,
    save: saveRow('client_addresses', owner),
    refresh: QUERIES,
  })
  return (
    <RecordForm form={form} title={address ? 'Edit address' : 'Add address'}>
      <FormField control={control} name="address_type" label="Type">
        {(field) => <Select {...field} options={ADDRESS_TYPES} />}
      </FormField>
      <FormField control={control} name="line1" label="Line 1">
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="line2" label="Line 2">
        {(field) => <Input {...field} />}
      </FormField>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <FormField control={control} name="city" label="City">
          {(field) => <Input {...field} />}
        </FormField>
        <FormField control={control} name="province" label="Province">
          {(field) => <Input {...field} />}
        </FormField>
        <FormField control={control} name="postal_code" label="Postal code">
          {(field) => <Input {...field} />}
        </FormField>
        <FormField control={control} name="country" label="Country">
          {(field) => <Input {...field} placeholder={HOME} />}
        </FormField>
      </div>
      {form.watch('address_type') === 'delivery' && (
        <FormField control={control} name="delivery_instructions" label="Delivery instructions">
          {(field) => <Textarea {...field} rows={2} />}
        </FormField>
      )}
      <FormCheckbox control={control} name="is_default" label="Default for this type" />
    </RecordForm>
  )
}
