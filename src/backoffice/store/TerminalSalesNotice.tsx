import { ShieldCheck } from 'lucide-react'
import { NoticeCard } from '../tabs/NoticeCard'

export default function TerminalSalesNotice() {
  return (
    <NoticeCard
      icon={ShieldCheck}
      title="Sales via POS Terminal Only"
      text="For security and audit compliance, sales can only be processed through an authenticated POS terminal session. Launch a terminal from the Terminals management page."
    />
  )
}
