import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { deleteRow, saveRow } from '@/core/writes'
import { day } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/confirm'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { type RecordChange, useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { Textarea } from '@/ui/Textarea'
import { addressesIn, groupsOf, onlyAddresses, type RecipientGroup } from './schedules'
import { useKeepsAll } from './useKeepsAll'

const SHOWN = 4

const COLUMNS: DataColumn<RecipientGroup>[] = [
  { key: 'name', header: 'Name', width: 220 },
  {
    key: 'emails',
    header: 'Recipients',
    sortable: false,
    hideOnPhone: true,
    cell: ({ emails }) =>
      [
        emails.slice(0, SHOWN).join(', ') || 'No recipients',
        emails.length > SHOWN && `+${emails.length - SHOWN} more`,
      ]
        .filter(Boolean)
        .join(' '),
  },
  {
    key: 'updated_at',
    header: 'Updated',
    width: 130,
    hideOnPhone: 'entirely',
    cell: ({ updated_at }) => day(updated_at),
  },
]

const schema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Group name required')),
  emails: z.string().check(
    z.refine((text) => addressesIn(text).length > 0, 'Add at least one recipient'),
    onlyAddresses,
  ),
})

const saveGroup =
  (tenantId: string) =>
  ({ values, ...change }: RecordChange<z.output<typeof schema>>) => {
    const row = { name: values.name, emails: addressesIn(values.emails) }
    return saveRow('bi_report_recipient_groups', { customer_id: tenantId })({
      ...change,
      changes: row,
      seen: {},
    })
  }

interface GroupFormProps {
  tenantId: string
  group: RecipientGroup | null
  readOnly: boolean
}

function GroupForm({ tenantId, group, readOnly }: GroupFormProps) {
  const form = useRecordForm({
    schema,
    record: { id: group?.id, name: group?.name ?? '', emails: group?.emails.join('\n') ?? '' },
    save: saveGroup(tenantId),
    success: group ? 'Group updated' : 'Group created',
    failure: 'Failed to save group',
    refresh: ['bi_report_recipient_groups'],
  })
  return (
    <RecordForm
      form={form}
      readOnly={readOnly}
      title={group ? 'Edit Recipient Group' : 'Create Recipient Group'}
      saveLabel={group ? 'Save changes' : 'Create group'}
    >
      <FormField control={form.control} name="name" label="Group name" required>
        {(field) => <Input {...field} placeholder="e.g. Regional Managers" autoComplete="off" />}
      </FormField>
      <FormField
        control={form.control}
        name="emails"
        label="Recipients"
        required
        hint="Paste multiple at once — separate with commas, semicolons, spaces, or newlines."
      >
        {({ onValueChange, ...field }) => (
          <Textarea {...field} rows={5} onChange={(event) => onValueChange(event.target.value)} />
        )}
      </FormField>
    </RecordForm>
  )
}

/** Lists of addresses that several schedules share. */
export function RecipientGroups({ tenantId }: { tenantId: string }) {
  const mayChange = useKeepsAll(tenantId)
  const [edited, edit] = useState<RecipientGroup | 'new' | null>(null)
  const removing = useSave((id: string) => deleteRow('bi_report_recipient_groups', id), {
    success: 'Group deleted',
    refresh: ['bi_report_recipient_groups'],
  })
  async function remove({ id, name }: RecipientGroup) {
    const isAgreed = await confirm({
      title: `Delete group "${name}"?`,
      consequence: 'Schedules referencing it will lose this group.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) removing.mutate(id)
  }
  return (
    <>
      <DataTable
        label="Recipient Groups"
        named
        note="Reusable email distribution lists. Reference them when creating a schedule instead of typing emails each time."
        name="groups"
        source={useMemo(() => groupsOf(tenantId), [tenantId])}
        columns={COLUMNS}
        defaultSort={{ key: 'name', direction: 'asc' }}
        onRowClick={edit}
        rowMenu={(group) =>
          mayChange
            ? [
                { label: 'Edit', onSelect: () => edit(group) },
                { label: 'Delete', onSelect: () => void remove(group), destructive: true },
              ]
            : []
        }
        actions={
          mayChange && (
            <Button size="sm" variant="outline" onClick={() => edit('new')}>
              <Plus /> New Group
            </Button>
          )
        }
        empty={{
          title: mayChange
            ? 'No recipient groups yet — create one to reuse across schedules.'
            : 'No recipient groups yet. Head office makes them.',
        }}
      />
      <FormDialog open={edited !== null} onClose={() => edit(null)}>
        <GroupForm tenantId={tenantId} group={edited === 'new' ? null : edited} readOnly={!mayChange} />
      </FormDialog>
    </>
  )
}
