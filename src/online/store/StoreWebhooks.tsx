import { Copy } from 'lucide-react'
import { callServerFunction } from '@/core/serverFunctions'
import { copyText } from '@/shared/files'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { type Store, type StorePlace, webhookAddress } from './webStore'

export function StoreWebhooks({ place, store }: { place: StorePlace; store: Store | null }) {
  const register = useSave(
    () =>
      callServerFunction(
        'woocommerce-register-webhooks',
        { branchId: place.branchId },
        { fallback: 'Webhook registration failed' },
      ),
    {
      success: ({ created }) => `Registered ${created.length} webhooks in WooCommerce`,
      refresh: ['woocommerce_stores'],
    },
  )
  const registeredAt = store?.webhooks_registered_at
  return (
    <Section
      className="max-w-3xl"
      title="Inbound webhooks"
      note="Tillora registers three webhooks on your WooCommerce store: order.created, order.updated and order.deleted. Click the button below to register (or refresh) them automatically — no manual copy-paste required."
    >
      {store ? (
        <div className="grid grid-cols-1 gap-4">
          <div className="flex flex-wrap items-center gap-3">
            <Button disabled={register.isPending} onClick={() => register.mutate()}>
              {register.isPending
                ? 'Registering…'
                : registeredAt
                  ? 'Re-register webhooks'
                  : 'Register webhooks automatically'}
            </Button>
            {registeredAt && (
              <span className="text-muted-foreground">Last registered {dateTime(registeredAt)}</span>
            )}
          </div>
          <Copied
            label="Delivery URL (for manual configuration)"
            text={webhookAddress(store)}
            success="Webhook URL copied"
          />
          <Copied
            label="Secret (HMAC-SHA256)"
            text={store.webhook_secret ?? ''}
            success="Webhook secret copied"
          />
          <Alert>
            Every inbound event is HMAC-verified and audited in woocommerce_webhook_events. Re-register
            whenever you change the store URL, secret, or reconnect the WooCommerce API keys.
          </Alert>
        </div>
      ) : (
        <p>Save the store first to reveal your webhook URL.</p>
      )}
    </Section>
  )
}

function Copied({ label, text, success }: { label: string; text: string; success: string }) {
  async function copy() {
    if (await copyText(text)) notify.success(success)
    else notify.error('Could not copy. Mark the text and copy it by hand.')
  }
  return (
    <Field label={label}>
      {(aria) => (
        <div className="flex gap-2">
          <Input {...aria} readOnly value={text} className="font-mono" />
          <Button variant="outline" size="icon" aria-label={`Copy: ${label}`} onClick={copy}>
            <Copy />
          </Button>
        </div>
      )}
    </Field>
  )
}
