import { type QueryKey, useQuery } from '@tanstack/react-query'
import { withTimeout } from '@/shared/withTimeout'

/** Nobody keeps a customer waiting longer than this to learn what a combo holds. */
const ANSWER_LIMIT_MS = 5000

interface Sources<Row> {
  /** From the device, in the state of its last download. */
  kept: () => Promise<Row[]>
  /** From the backend. */
  live: () => Promise<Row[]>
  staleTime?: number
}

/** Rows that a dialog of the till offers: those on the device at once, and what the backend says in their place. */
export function useTillRows<Row>(key: QueryKey, { kept, live, staleTime }: Sources<Row>) {
  const stored = useQuery({ queryKey: [...key, 'kept'], queryFn: kept, retry: false })
  const current = useQuery({
    queryKey: key,
    queryFn: () => withTimeout(live(), ANSWER_LIMIT_MS, String(key[0])),
    staleTime,
    retry: false,
  })
  const rows = current.data ?? (stored.data?.length ? stored.data : undefined)
  return {
    rows,
    /** Nothing newer will come. */
    isSettled: !current.isFetching && !stored.isPending,
    isFailed: !rows && current.isError && !current.isFetching && !stored.isPending,
    retry: current.refetch,
  }
}
