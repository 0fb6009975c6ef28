import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import CredentialVault from '../support/vault/CredentialVault'
import { SecurityWatchdog } from '../telemetry/SecurityWatchdog'
import { SmsBalanceCard } from '../telemetry/SmsBalanceCard'

export default function SecurityHub() {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        eyebrow="Security · Perimeter"
        accent="alert"
        title="Security"
        subtitle="Watchdog and credential vault"
      />
      <TabbedSections
        tabs={[
          {
            value: 'watchdog',
            label: 'Watchdog',
            content: <SecurityWatchdog aside={<SmsBalanceCard />} />,
          },
          { value: 'vault', label: 'Vault', content: <CredentialVault embedded /> },
        ]}
      />
    </div>
  )
}
