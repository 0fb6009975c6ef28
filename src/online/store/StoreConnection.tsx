import { ExternalLink } from 'lucide-react'
import { useState } from 'react'
import { ServerFunctionError } from '@/core/serverFunctions'
import { Button } from '@/ui/Button'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Alert } from '@/ui/page/Alert'
import { FormSection } from '@/ui/page/Section'
import { FormPart } from '@/ui/record/FormPart'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { DisconnectStore } from './DisconnectStore'
import {
  NEW_STORE,
  type Store,
  type StoreInfo,
  type StorePlace,
  saveStore,
  storeSchema,
  testStore,
} from './webStore'

interface StoreConnectionProps {
  place: StorePlace
  store: Store | null
  onDisconnected: () => void
}

export function StoreConnection({ place, store, onDisconnected }: StoreConnectionProps) {
  return (
    <div className="grid grid-cols-1 gap-4">
      <Alert variant="warning" title="Heads up — Tillora is the master">
        <p>
          Once connected, Tillora will <b>overwrite</b> WooCommerce product names, prices and stock for every
          linked product on the next sync. Descriptions and images already in WooCommerce are preserved. Make
          sure this is the correct branch → store pairing before saving.
        </p>
      </Alert>
      <FormPart>
        <StoreForm place={place} store={store} />
      </FormPart>
      {store && <DisconnectStore place={place} store={store} onDisconnected={onDisconnected} />}
    </div>
  )
}

const SWITCHES = [
  ['active', 'Active', 'Sync + accept online orders'],
  ['publish_all_products', 'Publish all products', 'Push every available product to the store'],
  ['auto_print_kitchen', 'Auto-print kitchen ticket', 'Fire prep on order arrival'],
  ['reserve_stock_on_order', 'Reserve stock on order', 'Hold inventory until POS finalises'],
  ['supports_delivery', 'Supports delivery', 'Otherwise collection-only'],
] as const

const WHEN_SOLD_OUT = [
  { value: 'hide', label: 'Hide from storefront' },
  { value: 'backorder', label: 'Allow backorder' },
]

type Tested = { info: StoreInfo } | { code: string; error: string }

function StoreForm({ place, store }: { place: StorePlace; store: Store | null }) {
  const form = useRecordForm({
    schema: storeSchema(store !== null),
    record: store ? { ...store, consumer_key: '', consumer_secret: '' } : NEW_STORE,
    save: saveStore(place),
    success: 'WooCommerce store saved',
    refresh: ['woocommerce_stores'],
  })
  const [tested, setTested] = useState<Tested | null>(null)
  const [store_url, consumer_key, consumer_secret] = form.watch([
    'store_url',
    'consumer_key',
    'consumer_secret',
  ])
  const test = useSave(() => testStore(place, store?.id, { store_url, consumer_key, consumer_secret }), {
    success: ({ wcVersion }) => `Connected to WooCommerce ${wcVersion}`,
    refresh: ['woocommerce_stores'],
    onSaved: (info) => setTested({ info }),
    onFailed(error) {
      const code = error instanceof ServerFunctionError ? error.reply.code : null
      setTested({ code: typeof code === 'string' ? code : 'Failed', error: error.message })
      return false
    },
  })
  const { control } = form
  const kept = store ? ' (leave blank to keep existing)' : ''
  const isComplete = store || (store_url.trim() && consumer_key.trim() && consumer_secret.trim())
  return (
    <RecordForm form={form} title="Store credentials" saveLabel={store ? 'Save changes' : 'Save & connect'}>
      <FormSection
        title="API keys"
        note={
          <>
            Create REST API keys in WooCommerce under <i>Settings → Advanced → REST API → Add key</i> with{' '}
            <b>Read/Write</b> permission. Paste them below.
          </>
        }
      >
        <FormField control={control} name="store_url" label="Store URL (https)" className="sm:col-span-6">
          {(field) => (
            <Input {...field} inputMode="url" autoComplete="off" placeholder="https://shop.example.co.za" />
          )}
        </FormField>
        <FormField
          control={control}
          name="consumer_key"
          label={`Consumer Key${kept}`}
          className="sm:col-span-3"
        >
          {(field) => <Input {...field} autoComplete="off" placeholder={store ? '••••••••••••' : 'ck_…'} />}
        </FormField>
        <FormField
          control={control}
          name="consumer_secret"
          label={`Consumer Secret${kept}`}
          className="sm:col-span-3"
        >
          {(field) => (
            <Input
              {...field}
              type="password"
              autoComplete="new-password"
              placeholder={store ? '••••••••••••' : 'cs_…'}
            />
          )}
        </FormField>
        <div className="flex flex-wrap gap-2 sm:col-span-6">
          <Button
            variant="outline"
            disabled={!isComplete || test.isPending}
            onClick={() => {
              setTested(null)
              test.mutate()
            }}
          >
            {test.isPending ? 'Testing…' : 'Test connection'}
          </Button>
          {/^https?:\/\//i.test(store_url) && (
            <Button asChild variant="outline">
              <a href={store_url} target="_blank" rel="noopener noreferrer">
                Open storefront <ExternalLink />
              </a>
            </Button>
          )}
        </div>
        {tested && (
          <div className="sm:col-span-6">
            <TestResult tested={tested} />
          </div>
        )}
      </FormSection>
      <FormSection title="What the link does">
        <div className="grid gap-3 sm:col-span-6 sm:grid-cols-2">
          {SWITCHES.map(([name, label, hint]) => (
            <FormCheckbox key={name} control={control} name={name} label={label} hint={hint} />
          ))}
        </div>
        <FormField
          control={control}
          name="out_of_stock_behaviour"
          label="Out-of-stock behaviour"
          className="sm:col-span-3"
        >
          {(field) => <Select {...field} options={WHEN_SOLD_OUT} />}
        </FormField>
        <FormField
          control={control}
          name="ready_status_slug"
          label="Ready status slug (WooCommerce)"
          className="sm:col-span-3"
        >
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField
          control={control}
          name="reservation_ttl_minutes"
          label="Reservation TTL (minutes)"
          className="sm:col-span-3"
        >
          {(field) => <NumberField {...field} decimals={0} />}
        </FormField>
        <FormField
          control={control}
          name="sync_interval_minutes"
          label="Sync interval (minutes)"
          className="sm:col-span-3"
        >
          {(field) => <NumberField {...field} decimals={0} />}
        </FormField>
      </FormSection>
    </RecordForm>
  )
}

function TestResult({ tested }: { tested: Tested }) {
  if (!('info' in tested)) {
    return (
      <Alert variant="destructive" title={tested.code}>
        {tested.error}
      </Alert>
    )
  }
  const { info } = tested
  return (
    <Alert variant="success" title="Connection OK">
      <p>
        WooCommerce v{info.wcVersion} · WordPress v{info.wpVersion} · PHP {info.phpVersion}
      </p>
      <p>
        Currency: {info.currency} ({info.currencySymbol}) · Prices inclusive of tax:{' '}
        {String(info.pricesInclTax)}
      </p>
      <p>
        Latency: {info.latencyMs} ms · Orders endpoint reachable: {String(info.ordersReachable)}
      </p>
    </Alert>
  )
}
