import { Lock } from 'lucide-react'
import { Select } from '@/ui/Select'
import { State } from '@/ui/State'
import { HEAD_OFFICE, HEAD_OFFICE_LABEL, usePayrollScope } from './PayrollScopeProvider'

/** Whose records the page shows, and the way to those of another store. */
export function PayrollScopeBar() {
  const { branchId, label, canSwitch, branches, setBranch, mayHeadOffice } = usePayrollScope()
  if (!canSwitch) {
    return (
      <State>
        <Lock aria-hidden className="size-3.5 self-center" />
        <span className="max-sm:sr-only">Locked to {label}</span>
      </State>
    )
  }
  return (
    <Select
      aria-label="Payroll scope"
      className="w-60 max-sm:w-44"
      value={branchId ?? HEAD_OFFICE}
      onValueChange={(next) => setBranch(next === HEAD_OFFICE ? null : next)}
      options={[
        ...(mayHeadOffice ? [{ value: HEAD_OFFICE, label: HEAD_OFFICE_LABEL }] : []),
        ...branches.map(({ id, name, is_active }) => ({
          value: id,
          label: is_active ? name : `${name} (archived)`,
        })),
      ]}
    />
  )
}

/** What the choice means for everything below it. */
export function scopeNote(branchId: string | null): string {
  return branchId
    ? 'Only this branch’s employees, leave, timesheets and pay runs'
    : 'Head-office staff, and those who aren’t placed in a branch yet'
}
