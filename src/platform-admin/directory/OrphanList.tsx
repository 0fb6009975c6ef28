/*
 * Shows the mismatches between sign-in accounts and profiles in two tables, and lets each entry be
 * deleted. One query supplies both lists, and one row menu serves both tables, since each row
 * carries a `type` that picks the warning text and tells the server what to remove. A deletion
 * needs a confirmation first, and then refreshes the lists. A table without rows is left out, and
 * when both are empty a message takes their place.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck } from 'lucide-react'
import { callServerFunction } from '@/core/serverFunctions'
import { count, day } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { confirm } from '@/ui/layers/confirm'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { type Orphan, orphans } from './directory'
import { REFRESH } from './useAccountActions'

const EMAIL: DataColumn<Orphan> = {
  key: 'email',
  header: 'Email',
  searchable: true,
  // An empty address is treated like a missing one.
  cell: ({ email }) => email || 'No email',
}
const CREATED: DataColumn<Orphan> = {
  key: 'created_at',
  header: 'Created',
  width: 130,
  cell: ({ created_at }) => day(created_at),
}

const ACCOUNT_COLUMNS: DataColumn<Orphan>[] = [
  EMAIL,
  CREATED,
  {
    key: 'last_sign_in',
    header: 'Last Sign In',
    width: 130,
    cell: ({ last_sign_in }) => (last_sign_in ? day(last_sign_in) : 'Never'),
  },
]

/**
 * Last sign-in gives way to the id here, as these people have no account to sign in with. The id
 * also tells apart rows that have no address.
 */
const PROFILE_COLUMNS: DataColumn<Orphan>[] = [
  EMAIL,
  CREATED,
  {
    key: 'id',
    header: 'ID',
    width: 130,
    sortable: false,
    // Shows the first eight characters only, which is too little to look somebody up by; the
    // deletion uses the full `id` of the row.
    cell: ({ id }) => <span className="font-mono text-xs">{id.slice(0, 8)}...</span>,
  },
]

const PURPOSE = 'Find users that exist in the auth system but not in the app, and vice versa.'

/**
 * The keys are the values of `Orphan['type']`, so a new type needs its own warning here.
 */
const CONSEQUENCES = {
  auth: 'The account goes, and nobody can sign in with it any more. This can’t be undone.',
  profile: 'Their rights and PIN end, and this can’t be undone. Earlier sales keep the name.',
}

/** Who is known to the sign-in service alone, or to the application alone. */
export function OrphanList() {
  const { data, error, refetch } = useQuery(orphans)
  // The row's `type` goes along as `orphanType`, because the same action serves both lists and the
  // id alone does not say which side is meant.
  const deletion = useSave(
    ({ id, type }: Orphan) =>
      callServerFunction('manage-user', { action: 'delete_orphan', userId: id, orphanType: type }),
    { success: ({ message }) => message ?? 'Orphan deleted', refresh: REFRESH },
  )
  // An error replaces the page only while there is nothing to show. If a later refresh fails, the
  // lists already loaded stay in sight.
  if (error && !data) return <LoadError what="The orphans" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-72" />
  // Both lists must be empty for this message. With no accounts and two profiles the sum is 2, and
  // the tables below are rendered.
  if (data.accounts.length + data.profiles.length === 0) {
    return (
      <EmptyState
        icon={CircleCheck}
        title="No orphans found"
        description="All auth users have matching profiles and vice versa. Staff who only have a PIN need no account."
      />
    )
  }
  const menuOf = (orphan: Orphan) => [
    {
      label: 'Delete',
      destructive: true,
      async onSelect() {
        // Waits for the answer, and a refusal ends here without any request.
        const isAgreed = await confirm({
          title: `Delete ${orphan.email ?? 'this account'}?`,
          consequence: CONSEQUENCES[orphan.type],
          action: 'Delete',
          destructive: true,
        })
        if (isAgreed) deletion.mutate(orphan)
      },
    },
  ]
  return (
    <>
      <p className="text-muted-foreground">{PURPOSE}</p>
      {data.accounts.length > 0 && (
        <Section
          title={`Auth Users Without Profiles (${count(data.accounts.length)})`}
          note="They can sign in, and find nothing. Older than a day."
        >
          <DataTable
            name="accounts"
            label="Accounts without profiles"
            rows={data.accounts}
            columns={ACCOUNT_COLUMNS}
            rowMenu={menuOf}
          />
        </Section>
      )}
      {data.profiles.length > 0 && (
        <Section
          title={`Profiles Without Auth Users (${count(data.profiles.length)})`}
          note="They can’t sign in until they are invited again."
        >
          <DataTable
            name="profiles"
            label="Profiles without accounts"
            rows={data.profiles}
            columns={PROFILE_COLUMNS}
            rowMenu={menuOf}
          />
        </Section>
      )}
    </>
  )
}
