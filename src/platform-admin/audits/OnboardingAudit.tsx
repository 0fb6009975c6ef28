import { ClipboardCheck } from 'lucide-react'
import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { RefreshButton } from './RefreshButton'

const endings = () =>
  backendClient
    .from('onboarding_completion_audit')
    .select(
      'id, created_at, user_id, user_email, user_full_name, action, completed_steps, total_steps, remaining_steps, source, customers(name)',
    )

type Ending = RowOf<typeof endings>

const ACTIONS = [
  { value: 'finished', label: 'Finished' },
  { value: 'dismissed', label: 'Dismissed' },
  { value: 'auto_completed', label: 'Auto-completed' },
]

const nameOf = ({ user_full_name, user_email, user_id }: Ending) =>
  user_full_name || user_email || user_id || 'Deleted person'

const Action = ({ action }: Pick<Ending, 'action'>) => (
  <State needs={action === 'dismissed' ? 'soon' : undefined}>
    {ACTIONS.find(({ value }) => value === action)?.label ?? action}
  </State>
)

const stepsOf = ({ completed_steps, total_steps }: Ending) =>
  `${completed_steps ?? '—'}/${total_steps ?? '—'}`

const COLUMNS: DataColumn<Ending>[] = [
  {
    key: 'user_full_name',
    header: 'User',
    searchable: true,
    sortable: false,
    cell: nameOf,
  },
  {
    key: 'user_email',
    header: 'Email',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  {
    key: 'company',
    header: 'Company',
    hideOnPhone: true,
    value: ({ customers }) => customers?.name,
  },
  {
    key: 'action',
    header: 'Ended',
    width: 150,
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ action }) => <Action action={action} />,
  },
  {
    key: 'completed_steps',
    header: 'Steps',
    width: 80,
    align: 'right',
    sortable: false,
    hideOnPhone: true,
    cell: stepsOf,
  },
  {
    key: 'skipped',
    header: 'Skipped',
    numeric: true,
    width: 80,
    hideOnPhone: 'entirely',
    value: ({ remaining_steps }) => remaining_steps?.length || null,
  },
  {
    key: 'source',
    header: 'Source',
    width: 160,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  {
    key: 'created_at',
    header: 'When',
    width: 180,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

const FILTERS: DataFilter<Ending>[] = [
  { key: 'action', label: 'Ended', kind: 'choice', options: ACTIONS },
  { key: 'created_at', label: 'When', kind: 'days' },
]

/**
 * How far new companies came with their first steps, and which they left out. Embedded, it stands under another page's heading.
 */
export default function OnboardingAudit({ embedded }: { embedded?: boolean }) {
  const name = 'Onboarding Completion Audit'
  const [opened, open] = useState<Ending | null>(null)
  return (
    <>
      <DataTable
        {...(embedded ? { label: name } : { title: name })}
        name="onboarding"
        source={endings}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Filter by email, name, action…"
        toolbar={<RefreshButton tables={['onboarding_completion_audit']} />}
        empty={{ icon: ClipboardCheck, title: 'No onboarding completion events recorded yet.' }}
        onRowClick={open}
      />
      {opened && <EndingDialog ending={opened} onClose={() => open(null)} />}
    </>
  )
}

function EndingDialog({ ending, onClose }: { ending: Ending; onClose: () => void }) {
  const { user_email, customers, action, remaining_steps, source, created_at } = ending
  return (
    <RecordFacts
      title={nameOf(ending)}
      onClose={onClose}
      facts={[
        { label: 'Email', value: user_email ?? '—' },
        { label: 'Company', value: customers?.name ?? '—' },
        { label: 'Ended', value: <Action action={action} /> },
        { label: 'When', value: dateTime(created_at) },
        { label: 'Source', value: source ?? '—' },
        { label: 'Steps', value: stepsOf(ending) },
        { label: 'Skipped', value: remaining_steps?.join(', ') || '—' },
      ]}
    />
  )
}
