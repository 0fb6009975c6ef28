import { Radio } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormDialog } from '@/ui/record/FormDialog'
import { ago, useMinutes } from '../support/ago'
import { DirectMessageForm } from './DirectMessageForm'
import { nameOf } from './directMessage'
import type { OnlinePerson } from './onlinePeople'

const COLUMNS: DataColumn<OnlinePerson>[] = [
  { key: 'name', header: 'User', value: nameOf, searchable: true },
  {
    key: 'company',
    header: 'Client',
    searchable: true,
    hideOnPhone: true,
    cell: ({ company }) => company || '—',
  },
  {
    key: 'email',
    header: 'Email',
    searchable: true,
    hideOnPhone: 'entirely',
    cell: ({ email }) => email || '—',
  },
  { key: 'onlineAt', header: 'Joined', width: 150, hideOnPhone: true, cell: ({ onlineAt }) => ago(onlineAt) },
]

export function OnlineList({ people }: { people: readonly OnlinePerson[] | undefined }) {
  useMinutes()
  const { user } = useAuth()
  const [chosen, choose] = useState<OnlinePerson | null>(null)
  const columns = useMemo(
    (): DataColumn<OnlinePerson>[] => [
      ...COLUMNS,
      {
        key: 'action',
        header: 'Action',
        width: 100,
        sortable: false,
        csv: false,
        cell: (person) =>
          person.id !== user?.id && (
            <Button
              size="sm"
              variant="outline"
              aria-label={`Chat with ${nameOf(person)}`}
              onClick={() => choose(person)}
            >
              Chat
            </Button>
          ),
      },
    ],
    [user?.id],
  )
  return (
    <>
      <DataTable
        fill
        label={`${count(people?.length)} ${people?.length === 1 ? 'user' : 'users'} online right now`}
        named
        note="Updates in realtime as users open or close the app."
        name="online"
        rows={people}
        columns={columns}
        defaultSort={{ key: 'onlineAt', direction: 'desc' }}
        searchPlaceholder="Search by name, client, email..."
        empty={{ icon: Radio, title: 'No one online right now.' }}
      />
      <FormDialog open={chosen !== null} onClose={() => choose(null)}>
        {chosen && <DirectMessageForm to={chosen} />}
      </FormDialog>
    </>
  )
}
