import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { getPublicOrigin } from '@/auth/publicOrigin'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { CUSTOMER_DISPLAY_SLIDE_INTERVAL_MS } from '../display/displayDefaults'
import { CustomerDisplayLaunchCard } from './CustomerDisplayLaunchCard'
import { PairedDisplays } from './PairedDisplays'
import { readPairedTerminals } from './pairedTerminals'
import { ScreenLayout } from './ScreenLayout'
import { Screensaver } from './Screensaver'
import type { ScreenRoles } from './screens'
import { TerminalLaunchCard } from './TerminalLaunchCard'

/** Where a manager gives a till its second screen. */
export default function CustomerDisplaySettings() {
  const { tenantId, branchId } = usePortalContext().context
  return (
    <>
      <PageHeader
        title="Customer Display (Second Screen)"
        subtitle={
          <span className="max-sm:hidden">
            Pair a second screen to a specific terminal. Shows live cart on a sale, food photos when idle.
          </span>
        }
      />
      <div className="grid max-w-5xl grid-cols-1 gap-4">
        {tenantId && branchId ? (
          <BranchDisplays key={branchId} tenantId={tenantId} branchId={branchId} />
        ) : (
          <p>Select a branch in the sidebar to manage its Customer Displays.</p>
        )}
        <HowItWorks />
      </div>
    </>
  )
}

function BranchDisplays({ tenantId, branchId }: { tenantId: string; branchId: string }) {
  const [roles, setRoles] = useState<ScreenRoles>({})
  const terminals = useQuery({
    queryKey: ['terminals', 'customer-displays', branchId],
    queryFn: () => readPairedTerminals(branchId),
  })
  const all = terminals.data ?? []
  const paired = all.filter(({ customer_display_code: code, isPublic }) => code && !isPublic)
  return (
    <>
      <PairedDisplays terminals={terminals} />
      <ScreenLayout roles={roles} onRolesChange={setRoles} />
      {paired.length > 0 && (
        <CustomerDisplayLaunchCard terminals={paired} screen={roles['customer-display']} />
      )}
      {all.length > 0 && <TerminalLaunchCard terminals={all} screen={roles['pos-terminal']} />}
      <Screensaver place={{ tenantId, branchId }} />
    </>
  )
}

function HowItWorks() {
  return (
    <Section title="How it works">
      <ul className="grid list-outside list-disc gap-1 pl-5">
        <li>
          Each POS terminal has its own pairing code — the second screen only shows that terminal's sale.
        </li>
        <li>
          Updates travel through a secure realtime channel, so the display can run on a tablet, another PC, or
          any screen with a browser — no login required.
        </li>
        <li>
          When the cart is empty for 60 seconds, the screen cycles through your food photos every{' '}
          {CUSTOMER_DISPLAY_SLIDE_INTERVAL_MS / 1000} seconds.
        </li>
        <li>
          Tap the URL onto a tablet, a Raspberry Pi browser, or a Smart TV browser — anything that can open{' '}
          {getPublicOrigin()}/customer-display?pair=…
        </li>
      </ul>
    </Section>
  )
}
