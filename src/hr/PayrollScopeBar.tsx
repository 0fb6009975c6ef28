import { Building2, Lock, Store } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { CARD } from '@/ui/ground'
import { HEAD_OFFICE, HEAD_OFFICE_LABEL, usePayrollScope } from './PayrollScopeProvider'

const NOTES = {
  headOffice:
    'HQ records: employees here are head-office staff (or unassigned). Use this scope to employ a person and place them in a branch by editing their profile.',
  branch:
    'Branch records: only this branch’s employees, leave, timesheets and pay runs are shown. Franchisees run their own payroll here.',
  everywhere: 'Head office and all branches together',
}

/** Whose records the page shows, and the way to those of another store. */
export function PayrollScopeBar({ coversAll }: { coversAll: boolean }) {
  const { branchId, label, canSwitch } = usePayrollScope()
  const Icon = branchId ? Store : Building2
  return (
    <section aria-label="Payroll scope" className={cn(CARD, 'grid shrink-0 gap-1 px-3 py-2')}>
      <div className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1">
        <Icon aria-hidden className="size-4 text-muted-foreground" />
        Payroll scope: <State tone="primary">{label}</State>
        <Control>{canSwitch ? <Switcher /> : <Locked />}</Control>
      </div>
      <p className="text-pretty text-muted-foreground text-xs max-sm:hidden">
        {coversAll ? NOTES.everywhere : branchId ? NOTES.branch : NOTES.headOffice}
      </p>
    </section>
  )
}

const Control = ({ children }: { children: ReactNode }) => (
  <span className="flex items-center gap-2 text-muted-foreground sm:ml-auto">{children}</span>
)

const Locked = () => (
  <>
    <Lock aria-hidden className="size-3.5" />
    Locked to this branch
  </>
)

function Switcher() {
  const { branchId, branches, setBranch, mayHeadOffice } = usePayrollScope()
  return (
    <>
      <span aria-hidden>Switch to:</span>
      <Select
        aria-label="Switch to"
        className="h-control-sm w-60 max-sm:w-44"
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
    </>
  )
}
