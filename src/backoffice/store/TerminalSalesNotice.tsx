import { ShieldCheck } from 'lucide-react'
import { Link } from 'react-router'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { tabPath } from '@/frame/tabs/officePage'

export default function TerminalSalesNotice() {
  return (
    <NoticeCard
      icon={ShieldCheck}
      title="Sales via POS Terminal Only"
      text={
        <>
          For security and audit compliance, sales can only be processed through an authenticated POS terminal
          session. Launch a terminal from the{' '}
          <Link to={tabPath('terminals')} className="text-primary underline underline-offset-4">
            Terminals management page
          </Link>
          .
        </>
      }
    />
  )
}
