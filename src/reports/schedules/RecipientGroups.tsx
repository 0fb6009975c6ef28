import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { deleteRow, saveRow } from '@/core/writes'
import { counted } from '@/shared/counted'
import { day } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Badge } from '@/ui/figures/Badge'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { AddressChips } from './AddressChips'
import { groupListOf, type RecipientGroup } from './schedules'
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
      emails.length === 0 ? (
        'No recipients'
      ) : (
        <span className="flex gap-1" title={emails.join(', ')}>
          {emails.slice(0, SHOWN).map((email) => (
            <Badge key={email} variant="secondary" className="min-w-0 shrink">
              <span className="truncate">{email}</span>
            </Badge>
          ))}
          {emails.length > SHOWN && <Badge variant="outline">+{emails.length - SHOWN} more</Badge>}
        </span>
      ),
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
  emails: z.array(z.string()).check(z.minLength(1, 'Add at least one recipient')),
})

interface GroupFormProps {
  tenantId: string
  group: RecipientGroup | null
  readOnly: boolean
}

function GroupForm({ tenantId, group, readOnly }: GroupFormProps) {
  const form = useRecordForm({
    schema,
    record: { id: group?.id, name: group?.name ?? '', emails: group?.emails ?? [] },
    save: saveRow('bi_report_recipient_groups', { customer_id: tenantId }),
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
        {(field) => <AddressChips {...field} />}
      </FormField>
    </RecordForm>
  )
}

/** Lists of addresses that several schedules share. */
export function RecipientGroups({ tenantId }: { tenantId: string }) {
  const mayChange = useKeepsAll(tenantId)
  const [edited, edit] = useState<RecipientGroup | 'new' | null>(null)
  const { data: groups, error, refetch } = useQuery(groupListOf(tenantId))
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
        rows={groups}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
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
      {groups && groups.length > 0 && (
        <p className="pt-2 text-muted-foreground text-xs">
          {counted(groups.length, 'group')} • {groups.flatMap(({ emails }) => emails).length} total recipients
        </p>
      )}
      <FormDialog open={edited !== null} onClose={() => edit(null)}>
        <GroupForm tenantId={tenantId} group={edited === 'new' ? null : edited} readOnly={!mayChange} />
      </FormDialog>
    </>
  )
}
