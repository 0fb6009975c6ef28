/*
 * Puts the user list, the orphan check and the audit log under three tabs. The open tab and the
 * person whose history is shown are kept in the address and not in component state, so a link or a
 * reload leads to the same view. Choosing "View audit history" in the list goes through `open`,
 * which sets both together.
 */
import { useQuery } from '@tanstack/react-query'
import { count } from '@/shared/officeText'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { AuditLog } from './AuditLog'
import { userCounts } from './directory'
import { OrphanList } from './OrphanList'
import { PeopleList } from './PeopleList'

/** In the address: which list is open, and whose history. */
const LIST = 'directory'
const PERSON = 'person'

/** Everybody's account in all companies. Embedded, it stands under another page's heading. */
export default function UserDirectory({ embedded }: { embedded?: boolean }) {
  const [params, change] = useAddress()
  // The same query as in `PeopleList`, so the badge and the filter labels share one cached result.
  const { data: counts } = useQuery(userCounts)
  // Changes the tab and the person in one step. Without a `userId` the person is removed, so
  // clicking the "Audit Log" tab shows the log of everybody and not that of whoever was looked at
  // last.
  const open = (list: string, userId?: string) =>
    change((now) => {
      now.set(LIST, list)
      if (userId) now.set(PERSON, userId)
      else now.delete(PERSON)
    })
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      {!embedded && (
        <PageHeader
          title="Global User Directory"
          subtitle="Manage ALL users across the entire platform — customers, branches, and global admins."
        />
      )}
      <TabbedSections
        value={params.get(LIST) ?? 'users'}
        onValueChange={(list) => open(list)}
        tabs={[
          {
            value: 'users',
            label: 'All Users',
            badge: counts && count(counts.all),
            content: <PeopleList onShowHistory={(userId) => open('log', userId)} />,
          },
          { value: 'orphans', label: 'Orphan Detection', content: <OrphanList /> },
          {
            value: 'log',
            label: 'Audit Log',
            content: <AuditLog userId={params.get(PERSON)} onShowAll={() => open('log')} />,
          },
        ]}
      />
    </div>
  )
}
