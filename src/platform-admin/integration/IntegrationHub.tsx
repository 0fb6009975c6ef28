import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { tabPath } from '@/frame/tabs/officePage'
import { PlatformLabel } from '@/online/platforms/PlatformLabel'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { ConnectSection } from './ConnectSection'
import { EntityLinks } from './EntityLinks'
import { EventOverview } from './EventOverview'
import { EventTimeline } from './EventTimeline'
import { FaultList } from './FaultList'
import { IntegrationEvents } from './IntegrationEvents'
import { connectionNow } from './integration'

/** What the platform and its partner's site tell each other, for the operator. */
export default function IntegrationHub() {
  const [params, change] = useAddress()
  const { data: connection } = useQuery(connectionNow)
  const show = (view: string) => change((now) => now.set('view', view))
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        title="TQ Online Integration"
        subtitle="Two-way sync dashboard — Tillora ↔ TQ Online"
        state={
          <State>{connection === undefined ? 'Checking…' : connection ? 'Connected' : 'Not Connected'}</State>
        }
      />
      <TabbedSections
        value={params.get('view') ?? 'connect'}
        onValueChange={show}
        tabs={[
          { value: 'connect', label: 'Connect', content: <ConnectSection /> },
          { value: 'delivery', label: 'Delivery', content: <DeliverySection /> },
          {
            value: 'overview',
            label: 'Overview',
            content: <EventOverview onShowFaults={() => show('faults')} />,
          },
          { value: 'events', label: 'Events', content: <IntegrationEvents /> },
          { value: 'faults', label: 'Faults', content: <FaultList /> },
          { value: 'links', label: 'Entity Links', content: <EntityLinks /> },
          { value: 'timeline', label: 'Timeline', content: <EventTimeline /> },
        ]}
      />
    </div>
  )
}

function DeliverySection() {
  return (
    <Section
      className="max-w-[40rem]"
      title={
        <>
          <PlatformLabel platform="uber_eats" /> & <PlatformLabel platform="mr_d" />
        </>
      }
    >
      <p>
        Delivery platform integration is managed in the <strong>Delivery Platforms</strong> settings page.
      </p>
      <p className="mt-2">
        Navigate to{' '}
        <Link
          className="focus-ring rounded-sm font-semibold underline underline-offset-4"
          to={tabPath('delivery-platforms')}
        >
          Delivery Platforms
        </Link>{' '}
        to configure Uber Eats and Mr D Food, link stores, and manage incoming orders.
      </p>
    </Section>
  )
}
