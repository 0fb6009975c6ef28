import { Lock } from 'lucide-react'
import { Suspense } from 'react'
import { useSearchParams } from 'react-router'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { PartsHeader } from '@/frame/tabs/PartsHeader'
import { LEADS_AWAY } from '@/ui/useAddress'
import { HR_SECTIONS } from './hrSections'
import { PayrollScopeBar } from './PayrollScopeBar'
import { PayrollScopeProvider, usePayrollScope } from './PayrollScopeProvider'

const SECTIONS = HR_SECTIONS.map(({ load, ...section }) => ({ ...section, Content: loadedOnDemand(load) }))

export default function HrPayrollPage() {
  return (
    <PayrollScopeProvider>
      <Sections />
    </PayrollScopeProvider>
  )
}

/** The sections that the user has a right to where the records are. Which one is open stands in the address. */
function Sections() {
  const { tenantId, branchId, canSwitch, holds } = usePayrollScope()
  const [params, setParams] = useSearchParams()
  const sections = SECTIONS.filter(({ rights, companyWide }) =>
    rights.some((right) => holds(right, companyWide ? null : branchId)),
  )
  const asked = params.get('hr')
  const open = asked ? sections.find(({ hr }) => hr === asked) : sections[0]

  /** What narrows one section means nothing to the next. */
  const go = (next: string) =>
    setParams((now) => new URLSearchParams({ tab: now.get('tab') ?? 'hr', hr: next }), {
      replace: true,
      state: LEADS_AWAY,
    })

  if (!sections.length) return <NoRight />
  return (
    <>
      <PartsHeader
        title="HR & Payroll"
        subtitle="HQ employs and assigns staff to branches. Each branch (franchisee) runs its own payroll."
        tab="hr"
        parts={sections.map(({ hr, label }) => ({ value: hr, label }))}
        value={open?.hr}
        onValueChange={go}
      >
        <PayrollScopeBar coversAll={Boolean(open?.companyWide || (open?.unscoped && canSwitch))} />
      </PartsHeader>
      {open ? (
        <Suspense fallback={<PageSkeleton />}>
          {/* What was opened or typed for one store must not be at hand at the next. */}
          <open.Content key={branchId} tenantId={tenantId} branchId={branchId} />
        </Suspense>
      ) : (
        // An address that names no section at all opens none.
        SECTIONS.some(({ hr }) => hr === asked) && <NoRight />
      )}
    </>
  )
}

const NoRight = () => (
  <NoticeCard
    icon={Lock}
    title="You have no right to this page"
    text="Ask your administrator, who can give it to you."
  />
)
