import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { SchedulingReadinessPanel } from '@/online/app/SchedulingReadinessPanel'
import { count } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { Section } from '@/ui/page/Section'
import { FormPart } from '@/ui/record/FormPart'
import { AdminWalletCreditPanel } from '../../wallets/AdminWalletCreditPanel'
import { WalletOperationsPanel } from '../../wallets/WalletOperationsPanel'
import { Steps } from '../Steps'
import { type AppSettings, appCountsOf, type Company, launchChecklist, newAppSettings } from './appSettings'
import { Capabilities } from './Capabilities'
import { CustomerAppSettingsForm } from './CustomerAppSettingsForm'

interface SectionProps {
  company: Company
  /** Null where nothing was ever saved. */
  settings: AppSettings | null
}

function Overview({ company, settings }: SectionProps) {
  const { data: counts } = useQuery(appCountsOf(company.id))
  const shown: Partial<AppSettings> = settings ?? newAppSettings(company)
  const steps = launchChecklist(shown)
  return (
    <StatRow>
      <StatCard
        label="App Status"
        value={shown.app_status?.toUpperCase()}
        sub={`Tenant slug: ${shown.tenant_slug ?? '—'}`}
      />
      <StatCard label="Patrons" value={count(counts?.patrons)} sub="Customer scoped" />
      <StatCard
        label="Wallets"
        value={count(counts?.wallets)}
        sub={shown.wallet_enabled ? shown.wallet_label : 'Disabled'}
      />
      <StatCard
        label="Readiness"
        value={`${steps.filter(({ isDone }) => isDone).length}/${steps.length}`}
        sub="Launch checklist"
      />
    </StatRow>
  )
}

const Settings = (props: SectionProps) => (
  <div className="flex grow flex-col gap-3">
    <FormPart>
      <CustomerAppSettingsForm key={props.settings?.id} {...props} />
    </FormPart>
  </div>
)

const Scheduling = ({ company, settings }: SectionProps) => (
  <SchedulingReadinessPanel customerId={company.id} enabledBranchIds={settings?.enabled_branch_ids} />
)

const Orders = (props: SectionProps) => (
  <>
    <Scheduling {...props} />
    <Capabilities
      title="Online Ordering"
      note="Customer and branch-scoped collection ordering controls."
      items={[
        'Branch eligibility and collection windows',
        'Payment verification before terminal release',
        'Idempotency keys for duplicate prevention',
        'Print and KDS handoff status',
      ]}
    />
  </>
)

const Wallets = ({ company }: SectionProps) => (
  <>
    <AdminWalletCreditPanel customerId={company.id} customerName={company.name} />
    <WalletOperationsPanel customerId={company.id} />
    <Capabilities
      title="Quollet Wallet"
      note="Ledger-first stored credit controls for patrons and dependents."
      items={[
        'Immutable wallet transaction ledger',
        'Parent / child dependent spending limits',
        'Top-up authorization before credit',
        'Cross-store spending scoped to this customer',
      ]}
    />
  </>
)

const Push = () => (
  <Capabilities
    title="Push Notifications"
    note="Customer-scoped device registration, campaigns, and delivery monitoring."
    items={[
      'Patron and parent device tokens',
      'Order and wallet lifecycle notifications',
      'Customer-scoped campaign audiences',
      'Delivery failure audit trail',
    ]}
  />
)

const Rollout = (props: SectionProps) => (
  <>
    <Section title="App Store Readiness" note="Global Admin launch controls for each customer app.">
      <Steps steps={launchChecklist(props.settings ?? newAppSettings(props.company))} />
    </Section>
    <Scheduling {...props} />
    <Capabilities
      title="Mobile App Rollout Readiness"
      note="Operational checks before a customer's members are switched on."
      items={[
        'Live tenant slug resolves one customer only',
        'Branding, legal, and support links complete',
        'Payment and push configuration verified',
        'Branch collection scheduling configured',
      ]}
    />
  </>
)

interface ControlSection {
  section: string
  label: string
  /** The page's key, after "patron-app-". */
  page: string
  Content: (props: SectionProps) => ReactNode
}

export const CONTROL_SECTIONS: readonly ControlSection[] = [
  { section: 'overview', label: 'Overview', page: 'management', Content: Overview },
  { section: 'settings', label: 'Settings', page: 'settings', Content: Settings },
  { section: 'orders', label: 'Orders', page: 'orders', Content: Orders },
  { section: 'wallets', label: 'Wallets', page: 'wallets', Content: Wallets },
  { section: 'notifications', label: 'Push', page: 'notifications', Content: Push },
  { section: 'rollout', label: 'Rollout', page: 'rollout', Content: Rollout },
]
