/*
 * Puts the three governance lists behind tabs and lets the address decide which is shown. Choosing
 * a tab navigates, the changed `view` parameter comes back through the router, and the matching
 * list is drawn from it. There is no tab state beside the address, so a reload or a link lands on
 * the same list. The tenant and the right to change are settled here and passed down.
 */
import { useNavigate, useSearchParams } from 'react-router'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { pathAt } from '@/core/portal/addressedPlace'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { tabPath } from '@/frame/tabs/officePage'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { PolicyList } from './PolicyList'
import { SubstitutionList } from './SubstitutionList'
import { VersionList } from './VersionList'

export interface GovernanceListProps {
  tenantId: string
  /** An administrator of the company. Others look. */
  mayChange: boolean
}

/**
 * The key doubles as the `view` value in the address, so renaming one breaks saved links. The
 * first entry is the default.
 */
const TABS = [
  { key: 'policies', label: 'Policies', List: PolicyList },
  { key: 'substitutions', label: 'Substitutions', List: SubstitutionList },
  { key: 'versions', label: 'Version History', List: VersionList },
]

export default function RecipeGovernancePage() {
  const { tenantId } = usePortalContext().context
  // Without a tenant nothing is drawn. Splitting the page in two lets the inner component and its
  // hooks rely on a tenant id that is there.
  return tenantId ? <RecipeGovernance tenantId={tenantId} /> : null
}

function RecipeGovernance({ tenantId }: { tenantId: string }) {
  const { forCompany: mayChange } = useMayDecide(tenantId)
  const { context } = usePortalContext()
  const navigate = useNavigate()
  const view = useSearchParams()[0].get('view')
  // A missing or unknown view falls back to the first tab: `view=versions` opens the history,
  // `view=abc` the policies.
  const { key, List } = TABS.find(({ key }) => key === view) ?? TABS[0]!

  /** Nothing else of the address goes along: search and order are those of one list. */
  function go(view: string) {
    void navigate(pathAt(`${tabPath('recipes')}&view=${view}`, context))
  }

  return (
    <>
      <PageHeader title="Recipe Governance" subtitle={key === 'versions' ? undefined : ONLY_ON_RECORD} />
      <Tabs value={key} onValueChange={go} className="shrink-0 print:hidden">
        <TabsList>
          {TABS.map(({ key, label }) => (
            <TabsTrigger key={key} value={key}>
              {label}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      <List key={key} tenantId={tenantId} mayChange={mayChange} />
    </>
  )
}
