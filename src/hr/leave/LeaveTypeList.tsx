import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { deleteRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { labelIn } from '../employees/choices'
import type { HrProps } from '../hrSections'
import { usePayrollScope } from '../PayrollScopeProvider'
import { LeaveTypeForm } from './LeaveTypeForm'
import {
  entitlementText,
  LEAVE_ACCRUAL_METHODS,
  LEAVE_CATEGORIES,
  type LeaveType,
  leaveTypesOf,
} from './leaveTypes'

const yesOrNo = (is: boolean) => (is ? 'Yes' : 'No')

const COLUMNS: DataColumn<LeaveType>[] = [
  { key: 'code', header: 'Code', width: 130, searchable: true },
  { key: 'name', header: 'Name', searchable: true },
  {
    key: 'category',
    header: 'Category',
    width: 120,
    hideOnPhone: 'entirely',
    value: ({ category }) => labelIn(LEAVE_CATEGORIES, category),
  },
  { key: 'is_paid', header: 'Paid', width: 80, hideOnPhone: 'entirely', cell: (row) => yesOrNo(row.is_paid) },
  {
    key: 'accrual_method',
    header: 'Accrual',
    width: 120,
    hideOnPhone: 'entirely',
    value: ({ accrual_method }) => labelIn(LEAVE_ACCRUAL_METHODS, accrual_method),
  },
  { key: 'rate', header: 'Rate / Entitlement', width: 160, hideOnPhone: true, value: entitlementText },
  {
    key: 'is_active',
    header: 'Active',
    width: 80,
    hideOnPhone: 'entirely',
    cell: (row) => yesOrNo(row.is_active),
  },
]

const REFRESH = ['hr_leave_types', 'hr_leave_balances', 'hr_leave_requests']

/** The kinds of leave that a company gives. They are the same for all its stores. */
export default function LeaveTypeList({ tenantId }: HrProps) {
  const { data, error, refetch } = useQuery(leaveTypesOf(tenantId))
  const mayChange = usePayrollScope().holds('manage_staff', null)
  const [opened, setOpened] = useState<LeaveType | 'new' | null>(null)
  const seeding = useSave(
    async () => {
      await backendClient.rpc('hr_seed_default_leave_types', { p_tenant_id: tenantId }).throwOnError()
    },
    { success: 'BCEA defaults seeded', refresh: REFRESH },
  )
  const deletion = useSave((id: string) => deleteRow('hr_leave_types', id), {
    success: 'Deleted',
    refresh: REFRESH,
  })

  async function remove({ id, name }: LeaveType) {
    const isAgreed = await confirm({
      title: `Delete ${name}?`,
      consequence:
        'Existing balances will be removed, and past requests no longer say what they were for. To stop offering it, make it inactive instead.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(id)
  }

  return (
    <>
      <DataTable
        label="Leave Types"
        note="BCEA-aligned defaults plus custom company policies."
        fill
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        onRowClick={mayChange ? setOpened : undefined}
        rowMenu={
          mayChange
            ? (type) => [
                { label: 'Edit', onSelect: () => setOpened(type) },
                { label: 'Delete', destructive: true, onSelect: () => remove(type) },
              ]
            : undefined
        }
        empty={{
          title: 'No leave types yet',
          description: mayChange ? 'Begin with “Seed BCEA defaults”.' : 'Head office adds them.',
        }}
        actions={
          mayChange && (
            <>
              <Button
                size="sm"
                variant="outline"
                disabled={seeding.isPending}
                onClick={() => seeding.mutate()}
              >
                Seed BCEA defaults
              </Button>
              <Button size="sm" onClick={() => setOpened('new')}>
                <Plus />
                Add
              </Button>
            </>
          )
        }
      />
      <FormDialog open={opened !== null} onClose={() => setOpened(null)} refresh={REFRESH}>
        {opened && <LeaveTypeForm tenantId={tenantId} type={opened === 'new' ? null : opened} />}
      </FormDialog>
    </>
  )
}
