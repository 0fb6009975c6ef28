import { PageHeader } from '@/ui/page/PageHeader'
import { SecurityWatchdog } from './SecurityWatchdog'
import { SmsBalanceCard } from './SmsBalanceCard'

export default function SecurityPage() {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader title="Security Watchdog" />
      <SecurityWatchdog aside={<SmsBalanceCard />} />
    </div>
  )
}
