import { useQuery, useQueryClient } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { count } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Progress } from '@/ui/Progress'
import { useSave } from '@/ui/record/useSave'
import { type Branch, deleteBranch } from './branches'

interface Deletion {
  name: string
  /** Null until the first answer. */
  salesLeft: number | null
  salesAtFirst: number
}

/** Held by the queries, for the deletion goes on while its user is on another page. */
const KEY = ['branch-deletion']

export function useDeletion() {
  const client = useQueryClient()
  const { refreshDemoStatus } = usePortalContext()
  return useSave(
    async ({ id, name }: Pick<Branch, 'id' | 'name'>) => {
      client.setQueryData<Deletion>(KEY, { name, salesLeft: null, salesAtFirst: 0 })
      try {
        await deleteBranch(id, (salesLeft) =>
          client.setQueryData<Deletion>(KEY, (before) => ({
            name,
            salesLeft,
            salesAtFirst: Math.max(before?.salesAtFirst ?? 0, salesLeft),
          })),
        )
      } finally {
        client.setQueryData(KEY, null)
      }
    },
    {
      success: (_, { name }) => `Branch "${name}" deleted`,
      failure: 'Failed to delete branch',
      refresh: ['branches', 'terminals'],
      // Without a demo branch there is nothing left to show in demo mode.
      onSaved: refreshDemoStatus,
    },
  )
}

export function DeletionProgress() {
  const { data } = useQuery<Deletion | null>({ queryKey: KEY, queryFn: () => null, enabled: false })
  if (!data) return null
  const { name, salesLeft, salesAtFirst } = data
  return (
    <Alert
      title={`${name} is being deleted${salesLeft ? `: ${count(salesLeft)} sales left` : ''}`}
      className="mb-3"
    >
      <Progress
        label={`Deleting ${name}`}
        value={salesLeft === null ? null : salesAtFirst - salesLeft}
        max={salesAtFirst}
      />
      <p className="text-muted-foreground">
        Tills go on selling meanwhile. Leave this window open; if it closes, go on from the archive.
      </p>
    </Alert>
  )
}
