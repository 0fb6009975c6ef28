import { BackOfficeLayout } from '@/backoffice/frame/BackOfficeLayout'
import { isCommandCentre } from '@/frame/tabs/officeTabs'
import { useTabPlace } from '@/frame/tabs/useTabPlace'
import { CommandCenter } from './CommandCenter'
import { renderAdminTab } from './renderAdminTab'

/** The back office of the platform's operator. */
export default function GlobalAdminDashboard() {
  const place = useTabPlace('analytics')
  return (
    <BackOfficeLayout title="Platform" subtitle="Global Management">
      {isCommandCentre('admin', place.tab) ? <CommandCenter /> : renderAdminTab(place)}
    </BackOfficeLayout>
  )
}
