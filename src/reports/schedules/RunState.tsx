import { State } from '@/ui/figures/State'

/** How a run, or one mail of it, went. */
export function RunState({ status }: { status: string | null }) {
  switch (status) {
    case null:
      return '—'
    case 'success':
    case 'sent':
      return <State>Success</State>
    case 'partial':
      return <State needs="soon">Partial</State>
    case 'failed':
    case 'error':
      return <State needs="now">Failed</State>
    case 'running':
      return <State>Running</State>
    default:
      return <State>{status}</State>
  }
}
