import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { deleteRow } from '@/core/writes'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { LoadError } from '@/ui/page/LoadError'
import { FormSection } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import type { WayIn } from './waysIn'

interface WaysInProps {
  title: string
  note: string
  action: ReactNode
  table: 'webauthn_credentials' | 'face_credentials'
  userId: string
  read: (userId: string) => Promise<WayIn[]>
  empty: string
}

/** What opens a person's account besides his password, and can be taken away. */
export function WaysInList({ title, note, action, table, userId, read, empty }: WaysInProps) {
  const { data, error, refetch } = useQuery({ queryKey: [table, userId], queryFn: () => read(userId) })
  const removing = useSave((id: string) => deleteRow(table, id), { success: 'Removed', refresh: [table] })
  return (
    <FormSection title={title} note={note}>
      <div className="grid justify-items-start gap-3 sm:col-span-6">
        {error && !data ? (
          <LoadError what="This list" error={error} onRetry={refetch} />
        ) : !data ? (
          <Skeleton className="h-control w-full" />
        ) : data.length === 0 ? (
          <p className="text-muted-foreground">{empty}</p>
        ) : (
          <ul className="w-full divide-y divide-hairline">
            {data.map((way) => (
              <li key={way.id} className="flex min-h-control items-center justify-between gap-4 py-1">
                <div className="min-w-0">
                  <p className="font-medium">{way.name}</p>
                  <p className="text-muted-foreground text-xs">{factsOf(way).join(' · ')}</p>
                </div>
                <Button
                  variant="ghost"
                  size="icon"
                  aria-label={`Remove ${way.name}, added ${day(way.created_at)}`}
                  disabled={removing.isPending}
                  onClick={() => removing.mutate(way.id)}
                >
                  <Trash2 />
                </Button>
              </li>
            ))}
          </ul>
        )}
        {action}
      </div>
    </FormSection>
  )
}

const factsOf = ({ notes, created_at, last_used_at }: WayIn) => [
  ...notes,
  `Added ${day(created_at)}`,
  ...(last_used_at ? [`Last used ${day(last_used_at)}`] : []),
]
