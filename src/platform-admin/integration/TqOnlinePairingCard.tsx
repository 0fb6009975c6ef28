import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Copy, Link2, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { copyText } from '@/shared/files'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { askForCode, type Connection, connectionNow, disconnect, grouped, pairingStatus } from './integration'

const SITE: string = import.meta.env.VITE_TQ_ONLINE_DOMAIN || 'TQ Online'

const REFRESH = ['integration_connections']

/** Connects the partner's site by a code that the operator types in there. */
export function TqOnlinePairingCard() {
  const { data: connection, error, refetch } = useQuery(connectionNow)
  const [pairing, setPairing] = useState<{ pairing_code: string; connection_id: string } | null>(null)
  const beginning = useSave(askForCode, { failure: 'Connection failed', onSaved: setPairing })
  if (connection === undefined) {
    return error ? (
      <LoadError what="The connection" error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-40" />
    )
  }
  return (
    <Section
      title="TQ Online Integration"
      note={`Connect to ${SITE} for two-way sync`}
      action={
        <State needs={!connection && pairing ? 'soon' : undefined}>
          {connection ? 'Connected' : pairing ? 'Waiting...' : 'Not Connected'}
        </State>
      }
    >
      {connection ? (
        <Connected connection={connection} onRefresh={refetch} onDisconnected={() => setPairing(null)} />
      ) : pairing ? (
        <Waiting
          key={pairing.connection_id}
          code={pairing.pairing_code}
          connectionId={pairing.connection_id}
          onAgain={() => beginning.mutate()}
        />
      ) : (
        <div className="grid justify-items-start gap-3">
          <p>
            {beginning.isPending
              ? 'Generating secure pairing code…'
              : beginning.isError
                ? 'Something went wrong. Please try again.'
                : 'Click below to generate a pairing code. Enter it in TQ Online to establish the connection automatically.'}
          </p>
          <Button disabled={beginning.isPending} onClick={() => beginning.mutate()}>
            <Link2 />
            {beginning.isError ? 'Try Again' : `Connect with ${SITE}`}
          </Button>
        </div>
      )}
    </Section>
  )
}

const ASK_EVERY_MS = 3_000

interface WaitingProps {
  code: string
  connectionId: string
  onAgain: () => void
}

function Waiting({ code, connectionId, onAgain }: WaitingProps) {
  const client = useQueryClient()
  const { data: status = 'waiting' } = useQuery({
    queryKey: ['integration_connections', 'pairing', connectionId],
    queryFn: () => pairingStatus(connectionId),
    // The operator is in another window meanwhile, where he types the code.
    refetchIntervalInBackground: true,
    refetchInterval: ({ state }) => (state.data && state.data !== 'waiting' ? false : ASK_EVERY_MS),
  })
  useEffect(() => {
    if (status !== 'paired') return
    notify.success('Connected!', { description: 'TQ Online is now synced with Tillora.' })
    void client.invalidateQueries({ queryKey: REFRESH })
  }, [status, client])

  if (status !== 'waiting' && status !== 'paired') {
    return (
      <div className="grid justify-items-start gap-3">
        <p>This code has expired.</p>
        <Button onClick={onAgain}>Get a new code</Button>
      </div>
    )
  }
  async function copy() {
    if (await copyText(code)) notify.success('Copied!', { description: 'Paste this code in TQ Online.' })
    else notify.error('The browser did not let the code be copied. Please type it.')
  }
  return (
    <div className="grid gap-4">
      <div>
        <p className="text-muted-foreground">Your Pairing Code</p>
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
          <output className="select-all font-mono font-semibold text-[1.75rem] leading-10">
            {grouped(code)}
          </output>
          <Button variant="outline" onClick={copy}>
            <Copy /> Copy
          </Button>
        </div>
        <p className="text-muted-foreground text-xs">Expires in 30 minutes</p>
      </div>
      <div>
        <p className="mb-1 font-semibold">Steps to complete:</p>
        <ol className="list-inside list-decimal space-y-1">
          <li>Open TQ Online admin dashboard</li>
          <li>
            Go to <strong>Settings → Integrations → Tillora</strong>
          </li>
          <li>
            Click "<strong>Connect with Tillora</strong>"
          </li>
          <li>Enter the pairing code above</li>
        </ol>
      </div>
      <p role="status" className="text-muted-foreground">
        Waiting for TQ Online to connect…
      </p>
    </div>
  )
}

interface ConnectedProps {
  connection: Connection
  onRefresh: () => unknown
  onDisconnected: () => void
}

function Connected({ connection, onRefresh, onDisconnected }: ConnectedProps) {
  const leaving = useSave(disconnect, {
    success: { title: 'Disconnected', description: 'TQ Online integration removed.' },
    failure: 'Failed to disconnect',
    refresh: REFRESH,
    onSaved: onDisconnected,
  })
  async function leave() {
    const agreed = await confirm({
      title: 'Disconnect TQ Online?',
      consequence:
        'Neither side hears of the other until a new code is entered there. Events wait until then.',
      action: 'Disconnect',
      destructive: true,
    })
    if (agreed) leaving.mutate(connection)
  }
  return (
    <div className="grid gap-3">
      <div>
        <p className="font-medium">Connected & Syncing</p>
        <p className="text-muted-foreground">
          {connection.paired_at ? `Paired on ${day(connection.paired_at)}` : 'Connection active'}
        </p>
      </div>
      <div className="flex flex-wrap gap-2">
        <Button variant="outline" onClick={onRefresh}>
          <RefreshCw /> Refresh Status
        </Button>
        <Button variant="destructive" disabled={leaving.isPending} onClick={leave}>
          Disconnect
        </Button>
      </div>
    </div>
  )
}
