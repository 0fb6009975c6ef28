import ApprovalInbox from '@/backoffice/approvals/ApprovalInbox'
import UsersPage from '@/backoffice/people/UsersPage'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import UserDirectory from '../directory/UserDirectory'

export default function UsersHub() {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader eyebrow="Admin · Access" title="Users" subtitle="Members, directory and approvals" />
      <TabbedSections
        tabs={[
          { value: 'members', label: 'Members', content: <UsersPage embedded /> },
          { value: 'directory', label: 'Directory', content: <UserDirectory embedded /> },
          { value: 'approvals', label: 'Approvals', content: <ApprovalInbox embedded /> },
        ]}
      />
    </div>
  )
}
