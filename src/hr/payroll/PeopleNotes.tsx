import { Fragment } from 'react'
import { Link } from 'react-router'
import { groupBy } from '@/shared/groupBy'

export interface PersonNote {
  employee_id: string
  name: string
  text: string
}

/** What there is to say about people. The same may be said of all of them, so they stand behind it, and lead to their records. */
export function PeopleNotes({ notes }: { notes: readonly PersonNote[] }) {
  return (
    <ul className="grid max-h-32 gap-1 overflow-y-auto">
      {[...groupBy(notes, ({ text }) => text)].map(([text, people]) => (
        <li key={text}>
          {text}:{' '}
          {people.map(({ employee_id, name }, place) => (
            <Fragment key={employee_id}>
              {place > 0 && ', '}
              <Link
                className="underline underline-offset-4"
                to={`/dashboard?tab=hr&hr=employees&id=${employee_id}`}
              >
                {name}
              </Link>
            </Fragment>
          ))}
        </li>
      ))}
    </ul>
  )
}
