import { useQuery } from '@tanstack/react-query'
import { Building2, Radio, Send, Users } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { tabPath } from '@/frame/tabs/officePage'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { CountCard } from '@/ui/figures/CountCard'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { FormDialog } from '@/ui/record/FormDialog'
import { useAddress } from '@/ui/useAddress'
import { ClientList } from './ClientList'
import { type Client, newClientCounts, WINDOWS } from './clients'
import { OnlineList } from './OnlineList'
import { OutreachForm } from './OutreachForm'
import { useOnlinePeople } from './onlinePeople'
import type { OutreachChannel } from './outreach'
import { TrialTemplates } from './TrialTemplates'
import { WindowCard } from './WindowCard'

const USUAL = WINDOWS.find(({ days }) => days === 7)!
const EVERYBODY = WINDOWS.find(({ days }) => days === 0)!
const PATH = tabPath('marketing-crm')
const CONTENT = 'flex min-h-0 grow flex-col gap-3 data-[state=inactive]:hidden'

/** Who has joined, who is there right now, and how the operator reaches them. */
export default function MarketingCrm() {
  const [params, change] = useAddress()
  const { people, isStale } = useOnlinePeople()
  const live = useMemo(() => new Set((people ?? []).flatMap(({ customerId }) => customerId ?? [])), [people])
  const counts = useQuery(newClientCounts)
  const outreach = useOutreach()
  const view = params.get('view') ?? 'new'
  const chosen = params.get('window')
  const window = WINDOWS.find(({ days }) => String(days) === chosen) ?? USUAL
  const chooseWindow = (days: number) =>
    change((now) => {
      now.set('window', String(days))
      now.set('view', 'new')
    })
  const isList = view === 'new' || view === 'all'
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        title="Marketing & CRM"
        subtitle="Find new clients, see who's live right now, and reach out — by email or in-app announcement."
        state={isStale && <State needs="soon">No connection: who is live may be out of date</State>}
        actions={outreach.button}
      />
      <dl className="grid grid-cols-2 gap-2 sm:gap-3 lg:grid-cols-[minmax(0,1fr)_minmax(0,3fr)_minmax(0,1fr)_minmax(0,1fr)]">
        <CountCard
          label="Total Clients"
          icon={Users}
          failed={counts.isError}
          count={counts.data?.get(0)}
          to={`${PATH}&view=all`}
        />
        <WindowCard
          counts={counts.data}
          chosen={view === 'new' ? window.days : null}
          onChoose={chooseWindow}
        />
        <CountCard
          label="Live Now"
          icon={Radio}
          color="success"
          count={people?.length}
          to={`${PATH}&view=live`}
        />
        <CountCard
          label="Live Tenants"
          icon={Building2}
          color="success"
          count={people && live.size}
          to={`${PATH}&view=live`}
        />
      </dl>
      <Tabs
        className="min-h-0 grow"
        value={view}
        onValueChange={(next) => change((now) => now.set('view', next))}
      >
        <TabsList>
          <TabsTrigger value="new">New Clients</TabsTrigger>
          <TabsTrigger value="all">All Clients</TabsTrigger>
          <TabsTrigger value="live">Live Now</TabsTrigger>
          <TabsTrigger value="templates">Templates</TabsTrigger>
        </TabsList>
        {/* One list for both tabs, there all the time: who is marked stays marked. */}
        <TabsContent value={isList ? view : 'new'} forceMount className={CONTENT}>
          <ClientList
            window={view === 'all' ? EVERYBODY : window}
            onWindow={view === 'all' ? undefined : chooseWindow}
            live={live}
            onMarked={outreach.onMarked}
          />
        </TabsContent>
        <TabsContent value="live" className={CONTENT}>
          <OnlineList people={people} />
        </TabsContent>
        <TabsContent value="templates" className={CONTENT}>
          <TrialTemplates />
        </TabsContent>
      </Tabs>
      {outreach.dialog}
    </div>
  )
}

/** Writes to whoever is marked, in whichever list that was done. */
function useOutreach() {
  const [marked, setMarked] = useState<{ clients: readonly Client[]; unmark: () => void }>()
  const [isOpen, setOpen] = useState(false)
  const [channel, setChannel] = useState<OutreachChannel>('inapp')
  const clients = marked?.clients ?? []
  return {
    onMarked: useCallback(
      (now: readonly Client[], unmark: () => void) => setMarked({ clients: now, unmark }),
      [],
    ),
    button: (
      <Button disabled={clients.length === 0} onClick={() => setOpen(true)}>
        <Send /> Reach out ({count(clients.length)})
      </Button>
    ),
    dialog: (
      <FormDialog
        open={isOpen}
        onClose={() => setOpen(false)}
        onSaved={() => {
          setOpen(false)
          marked?.unmark()
        }}
      >
        <OutreachForm clients={clients} channel={channel} onChannel={setChannel} />
      </FormDialog>
    ),
  }
}
