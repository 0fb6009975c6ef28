import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { Button } from '@/ui/Button'
import { LoadError } from '@/ui/LoadError'
import { useSave } from '@/ui/record/useSave'
import { Skeleton } from '@/ui/Skeleton'
import { State } from '@/ui/State'
import { BALANCES } from './balances'
import { type PullableTerminal, pullFromTerminal, readPullableTerminals } from './terminalPull'

/** Asks tills to send at once what waits on them. */
export function TerminalPullPanel({ branchId }: { branchId: string }) {
  const { data, error, refetch } = useQuery({
    queryKey: [BALANCES, branchId, 'terminals'],
    queryFn: () => readPullableTerminals(branchId),
  })
  if (error && !data) return <LoadError what="The terminals" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-24" />
  return (
    <>
      <ul className="divide-y divide-hairline border-t">
        {data.map((terminal) => (
          <Terminal key={terminal.id} terminal={terminal} />
        ))}
      </ul>
      {!data.some(({ online }) => online) && (
        <p className="pt-2 text-muted-foreground">
          {data.length > 0
            ? 'None of them is online. Ask the branch to start the terminal: it sends what it holds by itself.'
            : 'No terminal of this branch has ever reported.'}
        </p>
      )}
    </>
  )
}

function Terminal({ terminal }: { terminal: PullableTerminal }) {
  const { id, code, lastSeen, online } = terminal
  const pull = useSave(() => pullFromTerminal(id), { failure: 'Pull failed', refresh: [BALANCES] })
  return (
    <li className="flex min-h-row items-center justify-between gap-4 py-1">
      <div>
        <span className="font-medium">{code}</span> <State>{online ? 'Online' : 'Offline'}</State>
        <p className="text-muted-foreground text-xs" role="status">
          {pull.isPending
            ? 'Sending what it holds…'
            : pull.data === true
              ? 'Complete'
              : pull.data === false
                ? 'No answer from the terminal yet'
                : `Last seen ${formatDistanceToNow(lastSeen, { addSuffix: true })}`}
        </p>
      </div>
      <Button size="sm" variant="outline" disabled={!online || pull.isPending} onClick={() => pull.mutate()}>
        {pull.isPending ? 'Pulling…' : pull.data === undefined ? 'Pull now' : 'Pull again'}
      </Button>
    </li>
  )
}
