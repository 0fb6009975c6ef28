import { Suspense } from 'react'
import { useSearchParams } from 'react-router'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { PageHeader } from '@/ui/PageHeader'
import { LEADS_AWAY } from '@/ui/record/useLeaveGuard'
import { Tabs, TabsList, TabsTrigger } from '@/ui/Tabs'

const TABS = [
  {
    key: 'products',
    label: 'Products',
    Content: loadedOnDemand(() => import('./ProductDistribution')),
  },
  {
    key: 'modifiers',
    label: 'Modifiers',
    Content: loadedOnDemand(() => import('./ModifierDistribution')),
  },
  { key: 'publisher', label: 'Publisher', Content: loadedOnDemand(() => import('./MenuPublisher')) },
]

export default function MenusConsole() {
  const [params, setParams] = useSearchParams()
  const open = TABS.find(({ key }) => key === params.get('view')) ?? TABS[0]!

  function go(view: string) {
    setParams(
      (now) => {
        now.set('view', view)
        return now
      },
      { replace: true, state: LEADS_AWAY },
    )
  }

  return (
    <>
      <PageHeader
        title="Menus"
        subtitle={
          <span className="max-sm:hidden">
            Control what each branch sells, at what price, and when menu changes go live.
          </span>
        }
      />
      <Tabs value={open.key} onValueChange={go} className="shrink-0 print:hidden">
        <TabsList>
          {TABS.map(({ key, label }) => (
            <TabsTrigger key={key} value={key}>
              {label}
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
