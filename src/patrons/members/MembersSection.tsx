import { useState } from 'react'
import { count, day, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Section } from '@/ui/page/Section'
import { type CentreReply, centreList } from '../app/appOperations'
import type { CentreProps } from '../app/centreSections'
import { MemberSheet } from './MemberSheet'

type Member = CentreReply<'patrons'>['patrons'][number]

const column = (key: string, header: string, cell: DataColumn<Member>['cell'], look: object = {}) =>
  ({ key, header, cell, sortable: false, ...look }) as DataColumn<Member>

const COLUMNS: DataColumn<Member>[] = [
  column('name', 'Member', ({ name }) => name || 'Unnamed member', { searchable: true }),
  column(
    'contact',
    'Contact',
    ({ phone_number, email }) => [phone_number, email].filter(Boolean).join(' · ') || '—',
    { hideOnPhone: true, under: 'name' },
  ),
  column(
    'memberCode',
    'Member code',
    ({ memberCode }) => memberCode || <span className="text-muted-foreground">no app profile</span>,
    { width: 135, hideOnPhone: 'entirely' },
  ),
  column('tier', 'Tier', ({ tier }) => tier || '—', { width: 75, hideOnPhone: 'entirely' }),
  column('loyalty_points', 'Points', ({ loyalty_points }) => count(loyalty_points), {
    sortable: true,
    width: 90,
    numeric: true,
    hideOnPhone: 'entirely',
  }),
  column('posted', 'Posted wallet', (member) => money(member.postedBalanceCents / 100), {
    width: 115,
    numeric: true,
  }),
  column('available', 'Available', (member) => money(member.availableBalanceCents / 100), {
    width: 115,
    numeric: true,
    hideOnPhone: 'entirely',
  }),
  column('seen', 'Last visit', ({ last_visit }) => day(last_visit), {
    sortable: true,
    width: 115,
    hideOnPhone: 'entirely',
  }),
]

/** Finds a member of the company and opens all that is known of him. */
export default function MembersSection({ customerId }: CentreProps) {
  const [opened, setOpened] = useState<string | null>(null)
  return (
    <Section
      title="Patron 360"
      note="Search this organisation's members by member code, name, phone or email. Opening a member records an audit event."
    >
      <DataTable
        label="Members"
        source={centreList('patrons', customerId, ({ patrons }) => patrons)}
        columns={COLUMNS}
        defaultSort={{ key: 'seen', direction: 'desc' }}
        onRowClick={({ id }) => setOpened(id)}
        rowButtons={['Open']}
        rowMenu={({ id }) => [{ label: 'Open', inRow: true, onSelect: () => setOpened(id) }]}
        searchPlaceholder="Member code, name, phone or email"
        empty={{ title: 'No members found.' }}
        file={false}
      />
      <MemberSheet customerId={customerId} patronId={opened} onClose={() => setOpened(null)} />
    </Section>
  )
}
