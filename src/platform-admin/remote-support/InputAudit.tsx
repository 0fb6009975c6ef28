import { useQuery } from '@tanstack/react-query'
import { ShieldAlert } from 'lucide-react'
import { Badge } from '@/ui/figures/Badge'
import { DialogBody, DialogDescription, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { inputsOf, type MirrorSession } from './mirrorHistory'

export function InputAudit({ session }: { session: MirrorSession }) {
  const { data: inputs, error, refetch } = useQuery(inputsOf(session.id))
  return (
    <>
      <DialogHeader>
        <DialogTitle>Relayed input audit — {session.device_label ?? session.device_key}</DialogTitle>
        <DialogDescription>
          Every click, key, text, and scroll that the support agent attempted on this device, plus anything
          the guardrails blocked.
        </DialogDescription>
      </DialogHeader>
      <DialogBody>
        {!inputs && (error ? <LoadError what="The log" error={error} onRetry={refetch} /> : <p>Loading…</p>)}
        {inputs?.length === 0 && <p>No relayed inputs were recorded for this session.</p>}
        <ol className="max-h-[60dvh] divide-y divide-hairline overflow-y-auto">
          {inputs?.map(({ id, event_kind, target_selector, blocked, block_reason, created_at }) => (
            <li key={id} className="flex items-baseline gap-3 py-2">
              <Badge variant={blocked ? 'destructive' : 'outline'} className="uppercase">
                {blocked && <ShieldAlert aria-hidden />}
                {blocked ? 'blocked' : event_kind}
              </Badge>
              <div className="min-w-0 grow">
                <p className="wrap-anywhere font-mono text-xs">{target_selector ?? '—'}</p>
                {block_reason && <p className="wrap-anywhere text-destructive text-xs">{block_reason}</p>}
              </div>
              <time dateTime={created_at} className="shrink-0 text-muted-foreground text-xs">
                {new Date(created_at).toLocaleString()}
              </time>
            </li>
          ))}
        </ol>
      </DialogBody>
    </>
  )
}
