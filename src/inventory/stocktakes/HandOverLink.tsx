import { useState } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import { counted } from '@/shared/counted'
import { copyText } from '@/shared/files'
import { Button, buttonVariants } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { mailAddress, type NewCountLink, whatsAppAddress } from './countLinks'
import type { Stocktake } from './stocktakes'

interface HandOverLinkProps {
  stocktake: Stocktake
  link: NewCountLink
  onDone: () => void
}

async function copy(what: string, text: string) {
  if (await copyText(text)) notify.success(`${what} copied`)
  else notify.error('Copy failed')
}

/** Nobody can look a link up again: it goes to its recipient from here, or another one has to be made. */
export function HandOverLink({ stocktake, link, onDone }: HandOverLinkProps) {
  const { id, url, pin, recipient } = link
  const [phone, setPhone] = useState(link.contact)
  const sending = useSave(() => callServerFunction('stocktake-send-count-sms', { link_id: id, phone, url }), {
    success: ({ phone }) => ({ title: 'SMS sent', description: `Delivered to ${phone}` }),
    failure: 'SMS failed',
    refresh: ['stocktake_count_links'],
  })
  const sent = sending.data
  const outline = buttonVariants({ variant: 'outline', size: 'sm' })
  return (
    <section aria-label="New link" className="grid gap-4 rounded-md border border-primary/40 p-4">
      <h3 className="font-semibold">Copy this now — the link is only shown once</h3>
      <div>
        <p className="text-muted-foreground text-xs">{`Link for ${recipient}`}</p>
        <p className="wrap-anywhere font-mono text-xs">{url}</p>
      </div>
      {pin && (
        <div>
          <p className="text-muted-foreground text-xs">PIN — send in a separate message</p>
          <p className="font-mono text-lg tracking-widest">{pin}</p>
        </div>
      )}
      <div className="flex flex-wrap gap-2">
        <Button size="sm" onClick={() => copy('Link', url)}>
          Copy link
        </Button>
        {pin && (
          <Button size="sm" variant="outline" onClick={() => copy('PIN', pin)}>
            Copy PIN
          </Button>
        )}
        <a
          className={outline}
          href={whatsAppAddress(stocktake, url)}
          target="_blank"
          rel="noopener noreferrer"
        >
          WhatsApp
        </a>
        <a className={outline} href={mailAddress(stocktake, link)}>
          Email
        </a>
      </div>
      <Field
        label="Send by SMS"
        hint="Two messages are sent: the link first, then the PIN separately. Max 3 sends per link."
      >
        {(aria) => (
          <div className="flex gap-2">
            <Input {...aria} type="tel" placeholder="082 123 4567" value={phone} onValueChange={setPhone} />
            <Button
              variant="outline"
              disabled={sending.isPending || !phone.trim()}
              onClick={() => sending.mutate()}
            >
              Send SMS
            </Button>
          </div>
        )}
      </Field>
      {sent && (
        <p role="status">
          {`Sent ${counted(sent.messages_sent, 'message')} to ${sent.phone} · ${sent.sends_remaining} send(s) left`}
        </p>
      )}
      <Button variant="outline" className="justify-self-start" onClick={onDone}>
        Done
      </Button>
    </section>
  )
}
