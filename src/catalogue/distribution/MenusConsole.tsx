/*
 * Puts the screens for products, modifiers and publishing behind tabs. The open tab is read from
 * the address and not kept in state, so a link or a reload leads to the same one. Each screen's
 * code is loaded when its tab is first opened, with a skeleton in the meantime.
 */
import { Suspense } from 'react'
import { useMenuLock } from '@/catalogue/products/useMenuLock'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'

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
  const [params, change] = useAddress()
  const { controlLevel, isFranchisor, isLoading } = useMenuLock(usePortalContext().context.tenantId)
  // While branches keep their menus themselves, only the last of them has anything to show.
  const first = controlLevel === 'franchisor' && isFranchisor ? 'products' : 'publisher'
  // Without a view in the address the tab worked out above opens. A view that matches no key falls
  // back to Products, whatever the mode.
  const open = TABS.find(({ key }) => key === (params.get('view') ?? first)) ?? TABS[0]!

  // Changes the address alone; the tab follows when the new address is read.
  const go = (view: string) => change((now) => now.set('view', view), LEADS_AWAY)

  // Until the mode is known, the default tab could be the wrong one, and its screen would be
  // loaded for nothing.
  if (isLoading) return <PageSkeleton />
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
