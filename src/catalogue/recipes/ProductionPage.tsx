import { Suspense } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { pathAt } from '@/core/portal/addressedPlace'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { tabPath } from '@/frame/tabs/officePage'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'

/** What a branch's kitchen works with, in the order of the tabs. Each loads a page with a heading of its own. */
const TABS = [
  { key: 'recipes', label: 'Recipes', load: () => import('./RecipesPage') },
  {
    key: 'manufacturing',
    label: 'Manufacturing',
    load: () => import('@/inventory/production/ProductionBatches'),
  },
].map(({ load, ...tab }) => ({ ...tab, Content: loadedOnDemand(load) }))

export default function ProductionPage() {
  const { context } = usePortalContext()
  const navigate = useNavigate()
  const view = useSearchParams()[0].get('view')
  const { key, Content } = TABS.find(({ key }) => key === view) ?? TABS[0]!

  /** Nothing else of the address goes along: records and search are those of one tab. */
  const go = (view: string) => void navigate(pathAt(`${tabPath('production')}&view=${view}`, context))

  return (
    <>
      <Tabs value={key} onValueChange={go} className="shrink-0 print:hidden">
        <TabsList>
          {TABS.map(({ key, label }) => (
            <TabsTrigger key={key} value={key}>
              {label}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      <Suspense fallback={<PageSkeleton />}>
        <Content />
      </Suspense>
    </>
  )
}
