import { useQuery, useQueryClient } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Progress } from '@/ui/figures/Progress'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { BALANCES } from './balances'
import { type PullableTerminal, type PullStep, pullFromTerminal, readPullableTerminals } from './terminalPull'

/** Asks tills to send at once what waits on them. */
export function TerminalPullPanel({ branchId }: { branchId: string }) {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: [BALANCES, branchId, 'terminals'],
    queryFn: () => readPullableTerminals(branchId),
  })
  return (
    <Section
      title="Push / Pull from terminals"
      note="Ask an online terminal to replay its offline queue now. Recent terminal activity enables the pull action."
      action={
        <Button
          size="icon"
          variant="ghost"
          aria-label="Refresh the terminals"
          disabled={isFetching}
          onClick={() => void refetch()}
        >
          <RefreshCw className={isFetching ? 'animate-spin' : undefined} />
        </Button>
      }
    >
      {error && !data ? (
        <LoadError what="The terminals" error={error} onRetry={refetch} />
      ) : data ? (
        <Terminals terminals={data} />
      ) : (
        <Skeleton className="h-24" />
      )}
    </Section>
  )
}

function Terminals({ terminals }: { terminals: PullableTerminal[] }) {
  if (terminals.length === 0) {
    return (
      <p className="text-muted-foreground">No terminals with heartbeat/activity history on this branch.</p>
    )
  }
  return (
    <>
      <ul className="divide-y divide-hairline border-t">
        {terminals.map((terminal) => (
          <Terminal key={terminal.id} terminal={terminal} />
        ))}
      </ul>
      {!terminals.some(({ online }) => online) && (
        <p className="pt-2 text-muted-foreground">
          No previously active terminals are online right now. Ask the branch to boot the terminal — it will
          replay its queue automatically on connect.
        </p>
      )}
    </>
  )
}

const DONE: PullStep = { done: 100, label: 'Complete' }

function Terminal({ terminal }: { terminal: PullableTerminal }) {
  const { id, code, lastSeen, online } = terminal
  const client = useQueryClient()
  const [step, setStep] = useState<PullStep>()
  const pull = useSave(() => pullFromTerminal(id, undefined, setStep), {
    failure: 'Pull failed',
    refresh: [BALANCES],
    onSaved: (hasAnswered) => setStep(hasAnswered ? DONE : undefined),
    onFailed() {
      setStep(undefined)
      return false
    },
  })
  const isComplete = step === DONE
  return (
    <li className="grid gap-2 py-2">
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <div className="mr-auto">
          <State tone={online ? 'success' : undefined}>{online ? 'Online' : 'Offline'}</State>{' '}
          <span className="font-medium">{code}</span>
          <p className="text-muted-foreground text-xs" role="status">
            {pull.data === false && !pull.isPending
              ? 'No answer from the terminal yet'
              : `last seen ${formatDistanceToNow(lastSeen, { addSuffix: true })}`}
          </p>
        </div>
        {isComplete && (
          <Button
            size="sm"
            variant="ghost"
            onClick={async () => {
              await client.invalidateQueries({ queryKey: [BALANCES] })
              notify.success('Balance audit refreshed')
            }}
          >
            Update audit
          </Button>
        )}
        <Button
          size="sm"
          variant="outline"
          disabled={!online || pull.isPending}
          onClick={() => pull.mutate()}
        >
          {pull.isPending
            ? 'Pulling…'
            : isComplete
              ? 'Complete · Pull again'
              : pull.data === false
                ? 'Pull again'
                : 'Pull now'}
        </Button>
      </div>
      {step && (
        <div className="grid gap-1 text-muted-foreground text-xs">
          <Progress label={`Pull from ${code}`} value={step.done} />
          <p className="flex justify-between gap-4 tabular-nums">
            <span>{step.label}</span>
            {step.done}%
          </p>
        </div>
      )}
    </li>
  )
}
