import { useQuery } from '@tanstack/react-query'
import { Coins, TrendingUp, UserMinus, Users } from 'lucide-react'
import { Suspense, useEffect, useRef } from 'react'
import { useSearchParams } from 'react-router'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { count, money } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { LEADS_AWAY } from '@/ui/useAddress'
import { agreementFigures } from './agreements/agreements'
import { BILLING_SECTIONS } from './billingSections'
import { PaymentReturnHandler } from './payments/PaymentReturnHandler'

const SECTIONS = BILLING_SECTIONS.map(({ load, ...section }) => ({
  ...section,
  Content: loadedOnDemand(load),
}))

/** What the companies pay the platform. */
export default function BillingPage() {
  const [params, setParams] = useSearchParams()
  const open = SECTIONS.find(({ sub }) => sub === params.get('sub')) ?? SECTIONS[0]!

  // On a phone the later ones lie beside the screen.
  const openTab = useRef<HTMLButtonElement>(null)
  const { sub } = open
  // biome-ignore lint/correctness/useExhaustiveDependencies: the open tab is another one then
  useEffect(() => {
    openTab.current?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }, [sub])

  /** What narrows one section means nothing to the next. */
  const go = (next: string) =>
    setParams((now) => new URLSearchParams({ tab: now.get('tab') ?? 'billing', sub: next }), {
      replace: true,
      state: LEADS_AWAY,
    })

  return (
    <>
      <PaymentReturnHandler />
      <PageHeader
        title="Platform Billing"
        subtitle={<span className="max-lg:hidden">Manage client subscriptions, payments & revenue</span>}
      />
      <Figures />
      <Tabs value={sub} onValueChange={go} className="shrink-0 print:hidden">
        <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
          {SECTIONS.map((section) => (
            <TabsTrigger
              key={section.sub}
              value={section.sub}
              ref={section.sub === sub ? openTab : undefined}
            >
              {section.label}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      <Suspense fallback={<PageSkeleton />}>
        <open.Content />
      </Suspense>
    </>
  )
}

/** What the agreements with clients bring; the plans of the price list are billed apart from them. */
function Figures() {
  const { data, error, refetch } = useQuery(agreementFigures)
  if (error && !data) return <LoadError what="The revenue figures" error={error} onRetry={refetch} />
  return (
    <StatRow>
      <StatCard
        label="MRR"
        icon={Coins}
        color="success"
        value={money(data?.monthly)}
        sub="A month, from active agreements"
      />
      <StatCard
        label="ARR"
        icon={TrendingUp}
        color="success"
        value={money(data?.yearly)}
        sub="Twelve such months"
      />
      <StatCard label="Active" icon={Users} value={count(data?.active)} sub="Agreements" />
      <StatCard
        label="Churned"
        icon={UserMinus}
        color="warning"
        value={count(data?.cancelled)}
        sub="Agreements that were cancelled"
      />
    </StatRow>
  )
}
