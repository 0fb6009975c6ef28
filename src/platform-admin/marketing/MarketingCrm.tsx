import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { tabPath } from '@/backoffice/tabs/officePage'
import { CountCard } from '@/ui/CountCard'
import { PageHeader } from '@/ui/PageHeader'
import { StatRow } from '@/ui/StatCard'
import { State } from '@/ui/State'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/Tabs'
import { useAddress } from '@/ui/useAddress'
import { ClientList } from './ClientList'
import { newClientCounts, WINDOWS } from './clients'
import { OnlineList } from './OnlineList'
import { useOnlinePeople } from './onlinePeople'
import { TrialTemplates } from './TrialTemplates'

const USUAL = WINDOWS.find(({ days }) => days === 7)!
const PATH = tabPath('marketing-crm')
const CONTENT = 'flex min-h-0 grow flex-col gap-3 data-[state=inactive]:hidden'

/** Who has joined, who is there right now, and how the operator reaches them. */
export default function MarketingCrm() {
  const [params, change] = useAddress()
  const { people, isStale } = useOnlinePeople()
  const live = useMemo(() => new Set((people ?? []).flatMap(({ customerId }) => customerId ?? [])), [people])
  const counts = useQuery(newClientCounts)
  const chosen = params.get('window')
  const window = WINDOWS.find(({ days }) => String(days) === chosen) ?? USUAL
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        title="Marketing & CRM"
        state={isStale && <State needs="soon">No connection: who is live may be out of date</State>}
      />
      <StatRow>
        <CountCard
          label="Total Clients"
          failed={counts.isError}
          count={counts.data?.get(0)}
          sub="Without demonstrations"
          to={`${PATH}&window=0`}
        />
        <CountCard
          label="New Clients"
          failed={counts.isError}
          count={counts.data?.get(USUAL.days)}
          sub={USUAL.label}
          to={`${PATH}&window=${USUAL.days}`}
        />
        <CountCard
          label="Live Now"
          count={people?.length}
          sub="People who are signed in"
          to={`${PATH}&view=live`}
        />
        <CountCard
          label="Live Tenants"
          count={people && live.size}
          sub="Clients with somebody online"
          to={`${PATH}&view=live`}
        />
      </StatRow>
      <Tabs
        className="min-h-0 grow"
        value={params.get('view') ?? 'clients'}
        onValueChange={(view) => change((now) => now.set('view', view))}
      >
        <TabsList>
          <TabsTrigger value="clients">Clients</TabsTrigger>
          <TabsTrigger value="live">Live Now</TabsTrigger>
          <TabsTrigger value="templates">Templates</TabsTrigger>
        </TabsList>
        {/* What is marked there stays marked while somebody looks at the others. */}
        <TabsContent value="clients" forceMount className={CONTENT}>
          <ClientList window={window} live={live} />
        </TabsContent>
        <TabsContent value="live" className={CONTENT}>
          <OnlineList people={people} />
        </TabsContent>
        <TabsContent value="templates" className={CONTENT}>
          <TrialTemplates />
        </TabsContent>
      </Tabs>
    </div>
  )
}
