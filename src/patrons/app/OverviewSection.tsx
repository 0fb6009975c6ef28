import { count } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Facts } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import type { CentreProps } from './centreSections'
import { readinessOf } from './readiness'
import { Steps } from './Steps'

const GATEWAY_STATES: Record<string, string> = {
  not_configured: 'Not configured',
  sandbox: 'Sandbox',
  live: 'Live',
}

export default function OverviewSection({ overview }: CentreProps) {
  const { settings, capabilities, gateway, metrics } = overview
  const features: [string, boolean][] = [
    ['Wallet balance & history', capabilities.walletBalance],
    ['Wallet top-ups', capabilities.walletTopups],
    ['Wallet payment authorisation', capabilities.walletPaymentAuthorization],
    ['Member help requests', capabilities.walletSupport || capabilities.supportTickets],
    ['Online ordering', capabilities.onlineOrdering],
  ]
  const gatewayState = GATEWAY_STATES[gateway.status]
  return (
    <div className="space-y-4">
      <StatRow>
        <StatCard
          label="App status"
          value={(settings?.app_status ?? 'draft').toUpperCase()}
          sub={settings?.app_display_name || 'Not configured'}
        />
        <StatCard label="App orders" value={count(metrics.orders)} sub="All time" />
        {metrics.wallets !== null && (
          <StatCard
            label="Member wallets"
            value={count(metrics.wallets)}
            sub={capabilities.walletBalance ? 'Balance enabled' : 'Balance disabled'}
          />
        )}
        {metrics.openTickets !== null && (
          <StatCard label="Open help requests" value={count(metrics.openTickets)} sub="From the mobile app" />
        )}
      </StatRow>
      <div className="grid gap-4 lg:grid-cols-2">
        <Section title="Readiness">
          <Steps steps={readinessOf(overview)} />
        </Section>
        <Section
          title="Payment gateway"
          note="Status only — credentials are held in protected platform secrets and are never shown."
          action={<State needs={gatewayState ? undefined : 'now'}>{gatewayState ?? 'Error'}</State>}
        >
          {gateway.detail && <p className="mb-2 text-muted-foreground">{gateway.detail}</p>}
          <Facts facts={features.map(([label, isOn]) => ({ label, value: isOn ? 'On' : 'Off' }))} />
        </Section>
      </div>
    </div>
  )
}
