import type { UseQueryResult } from '@tanstack/react-query'
import { Check, Copy, ExternalLink, MonitorUp, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { copyText } from '@/shared/files'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { displayAddress } from './displayAddress'
import { type PairedTerminal, renewDisplayCode } from './pairedTerminals'

/** Which address opens the second screen of which till. */
export function PairedDisplays({ terminals }: { terminals: UseQueryResult<PairedTerminal[]> }) {
  const { error, isFetching, refetch } = terminals
  // What customers use by themselves has nothing to show to anybody else.
  const data = terminals.data?.filter(({ isPublic }) => !isPublic)
  return (
    <Section
      title="Paired displays"
      note="Each terminal has a unique pairing code. Open the link on the second screen — no login needed."
      action={
        <Button size="sm" variant="outline" disabled={isFetching} onClick={() => refetch()}>
          <RefreshCw className={cn(isFetching && 'animate-spin')} /> Refresh
        </Button>
      }
    >
      {error && !data && <LoadError what="The terminals" error={error} onRetry={refetch} />}
      {!error && !data && <Skeleton className="h-32" />}
      {data?.length === 0 && <p className="text-muted-foreground">No active terminals in this branch yet.</p>}
      <ul className="divide-y divide-hairline border-y empty:hidden">
        {data?.map((terminal) => (
          <PairedDisplay key={terminal.id} terminal={terminal} />
        ))}
      </ul>
    </Section>
  )
}

function PairedDisplay({ terminal }: { terminal: PairedTerminal }) {
  const { terminal_code: name, customer_display_code: code } = terminal
  const address = code && displayAddress(code)
  const renewal = useSave(renewDisplayCode, {
    refresh: ['terminals'],
    onSaved({ isTold }) {
      const description = isTold
        ? 'Open the new link on its displays.'
        : 'The till could not be told. Reload it, or its displays stay empty for up to an hour.'
      notify[isTold ? 'success' : 'warning'](`${name} has a new pairing code`, { description })
    },
  })

  async function renew() {
    const isAgreed = await confirm({
      title: `Give ${name} a new pairing code?`,
      consequence:
        'Its displays show no more sales until they are opened with the new link. Whoever kept the old one is shut out.',
      action: 'New code',
    })
    if (isAgreed) renewal.mutate(terminal)
  }

  function open() {
    const place = 'popup,width=1280,height=800'
    if (window.open(address, `tillora-cd-${code}`, place)) {
      notify.success('Customer Display opened — drag to second screen, F11 for fullscreen.')
    } else notify.error('Pop-up blocked — allow pop-ups and try again.')
  }

  return (
    <li className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2 py-3">
      <div className="min-w-0">
        <p className="flex flex-wrap items-baseline gap-x-3">
          <span className="font-medium">{name}</span>
          <span className="font-mono">{code || '—'}</span>
        </p>
        {address && (
          <a
            href={address}
            target="_blank"
            rel="noopener noreferrer"
            title="Click to open customer display"
            className="focus-ring wrap-anywhere rounded-sm text-muted-foreground text-xs hover:underline"
          >
            {address}
          </a>
        )}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would draw a frame */}
      <div role="group" aria-label={name} className="flex flex-wrap gap-2">
        <Button size="sm" variant="outline" disabled={!code} onClick={open}>
          <MonitorUp /> Open
        </Button>
        <Button
          size="sm"
          variant="outline"
          disabled={!address}
          onClick={() => window.open(address, '_blank', 'noopener,noreferrer')}
        >
          <ExternalLink /> New tab
        </Button>
        <CopyAddress address={address} />
        <Button size="sm" variant="outline" disabled={renewal.isPending} onClick={renew}>
          New code
        </Button>
      </div>
    </li>
  )
}

const CHECKED_MS = 2000

function CopyAddress({ address }: { address: string }) {
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), CHECKED_MS)
    return () => clearTimeout(timer)
  }, [isCopied])

  async function copy() {
    const isDone = await copyText(address)
    setCopied(isDone)
    if (isDone) notify.success('Paired URL copied')
    else notify.error('Could not copy URL')
  }

  return (
    <Button size="sm" variant="outline" aria-label="Copy the link" disabled={!address} onClick={copy}>
      {isCopied ? <Check /> : <Copy />}
    </Button>
  )
}
