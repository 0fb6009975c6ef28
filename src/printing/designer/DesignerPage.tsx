import { Printer } from 'lucide-react'
import type { ReactNode } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { PrinterTabs } from '../printers/PrinterTabs'
import { type DesignOwner, mayDesign } from './designOwner'
import { useAddressChoice } from './useAddressChoice'

const OWNERS = [
  { value: 'branch', label: 'This branch' },
  { value: 'company', label: 'Branches without their own' },
] as const

export interface DesignPlace {
  owner: DesignOwner
  userId: string
  /** The branch that the page was opened in. The company's design is shown as this one prints it. */
  branchId: string
  branchName: string
}

interface DesignerPageProps {
  title: string
  /** Said where no company is chosen. */
  nowhere: string
  children: (place: DesignPlace) => ReactNode
}

/** What both designers have above their form. Only who works for the whole company chooses whose design it is. */
export function DesignerPage({ title, nowhere, children }: DesignerPageProps) {
  const { tenantId, branchId, branchName = 'this branch' } = usePortalContext().context
  const userId = useAuth().user?.id
  const [chosen, choose] = useAddressChoice('for', ['branch', 'company'])
  const { data: rights = null } = useOwnRights()
  if (!tenantId || !branchId) return <NoticeCard icon={Printer} title={title} text={nowhere} />
  if (!userId) return null
  const maySeeAll = mayDesign(rights, { tenantId, branchId: null })
  const owner = { tenantId, branchId: chosen === 'company' ? null : branchId }
  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-3">
        <PrinterTabs />
        {(maySeeAll || chosen === 'company') && (
          <SegmentedToggle label="Design for" options={OWNERS} value={chosen} onChange={choose} />
        )}
      </div>
      {children({ owner, userId, branchId, branchName })}
    </>
  )
}

/** What stands beside the heading: whom a change reaches. */
export function reachOfDesign(
  { owner, branchName }: DesignPlace,
  { isStored, mayChange }: { isStored: boolean; mayChange: boolean },
): string {
  if (!owner.branchId) {
    return mayChange
      ? 'Editing tenant-wide fallback slip — used by branches without their own design. Switch to a branch to override.'
      : 'Only who works for the whole company can change it'
  }
  if (!mayChange) return 'Only managers can change it'
  return isStored
    ? `Editing slip for ${branchName} only — changes apply to this branch.`
    : `${branchName} has no design of its own yet. It gets one when you save a change.`
}
