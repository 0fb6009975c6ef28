import { Fragment } from 'react'
import { Link } from 'react-router'
import { groupBy } from '@/shared/groupBy'

export interface PersonNote {
  employee_id: string
  name: string
  text: string
  /** Days whose hours somebody has to look at. */
  from?: string
  to?: string
}

const pathOf = ({ employee_id, from, to }: PersonNote) =>
  from
    ? `/dashboard?tab=hr&hr=timesheets&from=${from}&to=${to}`
    : `/dashboard?tab=hr&hr=employees&id=${employee_id}`

/** What there is to say about people. The same may be said of all of them, so they stand behind it, and lead to where it is seen to. */
export function PeopleNotes({ notes }: { notes: readonly PersonNote[] }) {
  return (
    <ul className="grid max-h-32 gap-1 overflow-y-auto">
      {[...groupBy(notes, ({ text }) => text)].map(([text, people]) => (
        <li key={text}>
          {text}:{' '}
          {people.map((person, place) => (
            <Fragment key={person.employee_id}>
              {place > 0 && ', '}
              <Link className="underline underline-offset-4" to={pathOf(person)}>
                {person.name}
              </Link>
            </Fragment>
          ))}
        </li>
      ))}
    </ul>
  )
}
