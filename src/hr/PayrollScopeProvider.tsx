import { useQuery } from '@tanstack/react-query'
import { createContext, type ReactNode, useContext, useMemo, useState } from 'react'
import { branchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { managesAt } from '@/frame/permissions/managesAt'
import type { Rights } from '@/frame/permissions/rightsWatch'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import type { HrRight } from './hrSections'

/** Where the last choice is kept in this browser, and what stands there for head office. */
const CHOICE_KEY = 'payroll_scope_branch_id'
export const HEAD_OFFICE = '__hq__'
export const HEAD_OFFICE_LABEL = 'HQ (Head Office)'

interface Store {
  id: string
  name: string
  is_active: boolean
}

interface PayrollScope {
  tenantId: string
  /** Whose people and pay runs are shown: a store's, or with null those of head office. */
  branchId: string | null
  label: string
  /** False for who works in one store: he stays there. */
  canSwitch: boolean
  /** The stores to choose from. People of an archived one still get their last pay. */
  branches: readonly Store[]
  setBranch: (branchId: string | null) => void
  /** Whether head office can be chosen. */
  mayHeadOffice: boolean
  /** Whether the user holds a right over these people, or at another place: `null` is head office. */
  holds: (right: HrRight, branchId?: string | null) => boolean
}

const Context = createContext<PayrollScope | null>(null)

export function usePayrollScope(): PayrollScope {
  const scope = useContext(Context)
  if (!scope) throw new Error('usePayrollScope must be used inside PayrollScopeProvider')
  return scope
}

function storedChoice(): string | null {
  try {
    const choice = localStorage.getItem(CHOICE_KEY)
    return choice && choice !== HEAD_OFFICE ? choice : null
  } catch {
    return null
  }
}

function storeChoice(branchId: string | null): void {
  try {
    localStorage.setItem(CHOICE_KEY, branchId ?? HEAD_OFFICE)
  } catch {
    // The choice holds until the page is closed.
  }
}

/** Which people the page is about. Below it, everything can ask `usePayrollScope`. */
export function PayrollScopeProvider({ children }: { children: ReactNode }) {
  const { tenantId = '', branchId: ownBranch, branchName } = usePortalContext().context
  const rights = useOwnRights()
  const branches = useQuery({ ...branchesOf(tenantId), enabled: Boolean(tenantId) && !ownBranch })
  const [chosen, choose] = useState(storedChoice)

  const scope = useMemo(
    () =>
      scopeOf({ tenantId, ownBranch, branchName, chosen, choose, rights: rights.data, known: branches.data }),
    [tenantId, ownBranch, branchName, chosen, rights.data, branches.data],
  )
  // An answer that failed shows what can be shown: the lists say themselves what went wrong.
  if (rights.isLoading || branches.isLoading) return <PageSkeleton />
  return <Context value={scope}>{children}</Context>
}

interface Known {
  tenantId: string
  ownBranch: string | undefined
  branchName: string | undefined
  chosen: string | null
  choose: (branchId: string | null) => void
  rights: Rights | null | undefined
  known: readonly Store[] | undefined
}

function scopeOf({ tenantId, ownBranch, branchName, chosen, choose, rights, known }: Known): PayrollScope {
  const holdsAt = (right: HrRight, branchId: string | null) =>
    rights != null && managesAt(rights, right, tenantId, branchId)
  const isOpen = (branchId: string | null) =>
    holdsAt('manage_staff', branchId) || holdsAt('pay_staff', branchId)
  const branches = ownBranch
    ? []
    : (known ?? [])
        .filter(({ id }) => isOpen(id))
        .sort((one, other) => Number(other.is_active) - Number(one.is_active))

  // The choice may be of another company, or of a store that is deleted by now.
  const found = branches.find(({ id }) => id === chosen)
  const mayHeadOffice = isOpen(null)
  const open = found ?? (mayHeadOffice ? undefined : branches[0])
  const branchId = ownBranch ?? open?.id ?? null
  return {
    tenantId,
    branchId,
    label: ownBranch ? branchName || 'Branch' : (open?.name ?? HEAD_OFFICE_LABEL),
    canSwitch: !ownBranch,
    branches,
    mayHeadOffice,
    setBranch(next) {
      if (ownBranch) return
      choose(next)
      storeChoice(next)
    },
    holds: (right, at = branchId) => holdsAt(right, at),
  }
}
