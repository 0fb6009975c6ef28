import { Lock } from 'lucide-react'
import { Select } from '@/ui/Select'
import { State } from '@/ui/State'
import { HEAD_OFFICE, HEAD_OFFICE_LABEL, usePayrollScope } from './PayrollScopeProvider'

/** Whose records the page shows, and the way to those of another store. */
export function PayrollScopeBar() {
  const { branchId, label, canSwitch, branches, setBranch, holds } = usePayrollScope()
  const mayHeadOffice = holds('manage_staff', null) || holds('pay_staff', null)
  return (
    <div className="flex shrink-0 flex-wrap items-center gap-x-4 gap-y-2 print:hidden">
      {canSwitch ? (
        <Select
          aria-label="Payroll scope"
          className="h-control-sm w-60 max-sm:w-full"
          value={branchId ?? HEAD_OFFICE}
          onValueChange={(next) => setBranch(next === HEAD_OFFICE ? null : next)}
          options={[
            ...(mayHeadOffice ? [{ value: HEAD_OFFICE, label: HEAD_OFFICE_LABEL }] : []),
            ...branches.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
      ) : (
        <>
          <span className="font-medium">{label}</span>
          <State>
            <Lock aria-hidden className="size-3.5 self-center" />
            Locked to this branch
          </State>
        </>
      )}
      <p className="text-muted-foreground text-xs max-sm:hidden">
        {branchId
          ? 'Only this branch’s employees, leave, timesheets and pay runs are shown.'
          : 'Employees here are head-office staff, or not placed yet. To place somebody in a branch, edit the profile.'}
      </p>
    </div>
  )
}
