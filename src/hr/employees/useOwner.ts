import { usePayrollScope } from '../PayrollScopeProvider'

/** What belongs to all stores is kept by head office, and what a store has made for itself by its managers. */
export function useOwner() {
  const { branchId, canSwitch, holds } = usePayrollScope()
  const keeps = (owner: string | null) => holds('manage_staff', owner)
  return { keeps, newOnesFor: canSwitch && keeps(null) ? null : branchId }
}
