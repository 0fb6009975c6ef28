import { dateTime } from '@/shared/officeText'
import { Facts } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import { StoreState } from './StoreState'
import { SyncQueue } from './SyncQueue'
import type { Store } from './webStore'

export function StoreStatus({ store }: { store: Store | null }) {
  if (!store) return <p>No store configured for this branch yet.</p>
  return (
    <div className="grid max-w-4xl grid-cols-1 gap-4">
      <Section title="Store status">
        <Facts
          facts={[
            { label: 'Status', value: <StoreState status={store.status} /> },
            { label: 'Last successful call', value: dateTime(store.last_ok_at) },
            {
              label: 'Last error',
              value: store.last_error ? <span className="text-destructive">{store.last_error}</span> : '—',
            },
            { label: 'Last error at', value: dateTime(store.last_error_at) },
            {
              label: 'Webhooks registered',
              value: store.webhooks_registered_at
                ? dateTime(store.webhooks_registered_at)
                : 'Manual registration',
            },
            { label: 'Sync interval', value: `${store.sync_interval_minutes} min` },
            { label: 'Reservation TTL', value: `${store.reservation_ttl_minutes} min` },
          ]}
        />
      </Section>
      <SyncQueue storeId={store.id} />
    </div>
  )
}
