import type { ReactNode } from 'react'
import { Section } from '@/ui/page/Section'
import { siteDomain } from './siteDomain'

const META_EVENTS = import.meta.env.VITE_META_EVENTS_URL ?? 'https://business.facebook.com/events_manager2'
const GOOGLE_ANALYTICS = import.meta.env.VITE_GOOGLE_ANALYTICS_URL ?? 'https://analytics.google.com/'

const AD_TAGS = '?utm_source=facebook&utm_medium=cpc&utm_campaign=CAMPAIGN_NAME&utm_content=AD_NAME'

function Outside({ to, children }: { to: string; children: ReactNode }) {
  return (
    <a href={to} target="_blank" rel="noreferrer" className="focus-ring rounded-sm underline">
      {children}
    </a>
  )
}

const Steps = ({ children }: { children: ReactNode }) => (
  <ol className="list-decimal space-y-1 pl-5">{children}</ol>
)

/** How the site gets to know its advertisers. */
export function SetupGuide() {
  const site = siteDomain()
  return (
    <Section
      title="Setup guide — Google & Facebook"
      note="Follow these steps once. You can paste keys below now or come back later — tracking still works without them."
    >
      <div className="grid gap-x-12 gap-y-6 border-t pt-4 xl:grid-cols-3">
        <Section title="1. Facebook Pixel (Meta)">
          <Steps>
            <li>
              Open <Outside to={META_EVENTS}>Meta Events Manager</Outside>, then Connect Data Sources → Web →
              Meta Pixel.
            </li>
            <li>Name the pixel Tillora, enter {site}, then Create Pixel.</li>
            <li>Copy the 15–16 digit Pixel ID and paste it below.</li>
          </Steps>
        </Section>
        <Section title="2. Google Analytics 4">
          <Steps>
            <li>
              Open <Outside to={GOOGLE_ANALYTICS}>Google Analytics</Outside> → Admin → Create Property, named
              Tillora.
            </li>
            <li>Add a Web data stream for {site}.</li>
            <li>Copy the Measurement ID, which starts with “G-”, and paste it below.</li>
          </Steps>
        </Section>
        <Section title="3. Tag your Facebook ads">
          <p>Append this to every ad URL so we can attribute revenue per campaign:</p>
          <code className="mt-2 block break-all rounded-md bg-muted p-2 text-xs">{AD_TAGS}</code>
        </Section>
      </div>
    </Section>
  )
}
