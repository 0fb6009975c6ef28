import { Lock } from 'lucide-react'
import { Suspense, useEffect, useRef } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { useAuth } from '@/core/session/AuthProvider'
import { isAdministratorRole } from '@/frame/permissions/rightsWatch'
import { EmptyState } from '@/ui/page/EmptyState'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'
import { FIRST_SECTION, SETTINGS_SECTIONS } from './settingsSections'

const SECTIONS = SETTINGS_SECTIONS.map(({ load, ...section }) => ({
  ...section,
  Content: loadedOnDemand(load),
}))

/** One page for what belongs to the person and what belongs to the company. */
export default function SettingsHub() {
  const { tenantId } = usePortalContext().context
  const { userRole } = useAuth()
  const [params, change] = useAddress()
  const isAdministrator = isAdministratorRole(userRole)
  const sections = SECTIONS.filter(({ ofCompany }) => !ofCompany || (tenantId && isAdministrator))
  const first = sections.find(({ sub }) => sub === FIRST_SECTION) ?? sections[0]
  const chosen = params.get('sub') || first?.sub
  const open = SECTIONS.find(({ sub, ofCompany }) => sub === chosen && (tenantId || !ofCompany))

  // On a phone the later ones lie beside the screen.
  const openTab = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (chosen) openTab.current?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }, [chosen])

  const go = (sub: string) => change((now) => now.set('sub', sub), LEADS_AWAY)

  return (
    <>
      <Tabs
        value={chosen ?? ''}
        onValueChange={go}
        hidden={sections.length === 0}
        className="shrink-0 print:hidden"
      >
        <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
          {sections.map(({ sub, label }) => (
            <TabsTrigger key={sub} value={sub} ref={sub === chosen ? openTab : undefined}>
              {label}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      {open?.ofCompany && !isAdministrator ? (
        <EmptyState
          icon={Lock}
          title="You don't have permission to view or change these settings. Please contact your administrator."
        />
      ) : (
        open && (
          <Suspense fallback={<PageSkeleton />}>
            <open.Content />
          </Suspense>
        )
      )}
      {/* The platform as a whole is no company. */}
      {!open && !tenantId && <EmptyState title="Open a company to see its settings" />}
    </>
  )
}
