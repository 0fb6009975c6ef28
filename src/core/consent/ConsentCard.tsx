import { Cookie, ShieldCheck, X } from 'lucide-react'
import { useState } from 'react'
import { SiteLink } from '@/core/site/SiteLink'
import { Button } from '@/ui/Button'
import { Switch } from '@/ui/fields/Switch'
import type { CookieChoice } from './consent'

const NOTHING_OPTIONAL = { analytics: false, marketing: false }

export default function ConsentCard({ onChoose }: { onChoose: (choice: CookieChoice) => void }) {
  const [customizing, setCustomizing] = useState(false)
  const [optional, setOptional] = useState(NOTHING_OPTIONAL)
  const rejectAll = () => onChoose({ given: false, ...NOTHING_OPTIONAL })

  return (
    <section
      data-tillora-cookie-consent
      aria-labelledby="cookie-preferences"
      className="fixed inset-x-3 bottom-[calc(var(--foot)+0.75rem)] z-40 mx-auto grid max-h-[75dvh] max-w-2xl animate-rise grid-cols-1 gap-3 overflow-y-auto rounded-lg border bg-card p-4 text-card-foreground text-sm shadow-popup max-sm:gap-2 max-sm:p-3"
    >
      <header className="-my-1 flex items-center gap-2">
        <Cookie aria-hidden className="size-5 text-primary" />
        <h2 id="cookie-preferences" className="min-w-0 grow wrap-anywhere font-semibold text-base">
          Cookie Preferences
        </h2>
        <Button variant="ghost" size="icon" aria-label="Close and reject all" onClick={rejectAll}>
          <X />
        </Button>
      </header>
      <p className="text-muted-foreground">
        We use cookies to ensure the best experience on our platform. Essential cookies are always active. You
        can choose which optional cookies to allow.
        {' Read our '}
        <SiteLink href="/popia" className="text-primary underline underline-offset-4">
          Privacy Policy
        </SiteLink>
        {' for details.'}
      </p>
      {customizing && (
        <div className="grid gap-3 rounded-md border p-3">
          <ConsentRow name="Essential Cookies" purpose="Required for the platform to function" checked />
          <ConsentRow
            name="Analytics Cookies"
            purpose="Help us understand how you use the platform"
            checked={optional.analytics}
            onChange={(analytics) => setOptional({ ...optional, analytics })}
          />
          <ConsentRow
            name="Marketing Cookies"
            purpose="Used to personalize relevant content"
            checked={optional.marketing}
            onChange={(marketing) => setOptional({ ...optional, marketing })}
          />
        </div>
      )}
      <div className="flex flex-wrap items-center gap-2">
        <Button size="sm" onClick={() => onChoose({ given: true, analytics: true, marketing: true })}>
          Accept All
        </Button>
        <Button size="sm" variant="outline" onClick={rejectAll}>
          Reject All
        </Button>
        {customizing ? (
          <Button size="sm" variant="secondary" onClick={() => onChoose({ given: true, ...optional })}>
            Save Preferences
          </Button>
        ) : (
          <Button size="sm" variant="ghost" onClick={() => setCustomizing(true)}>
            Customize
          </Button>
        )}
        <span className="ml-auto flex items-center gap-1 text-muted-foreground text-xs">
          <ShieldCheck aria-hidden className="size-3.5" />
          POPIA Compliant
        </span>
      </div>
    </section>
  )
}

interface ConsentRowProps {
  name: string
  purpose: string
  checked: boolean
  /** Without it the choice is not the visitor's. */
  onChange?: (checked: boolean) => void
}

function ConsentRow({ name, purpose, checked, onChange }: ConsentRowProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is its control
    <label className="flex items-center gap-4">
      <span className="grow">
        <span className="block font-medium">{name}</span>
        <span className="block text-muted-foreground text-xs">{purpose}</span>
      </span>
      <Switch checked={checked} disabled={!onChange} onCheckedChange={onChange} />
    </label>
  )
}
