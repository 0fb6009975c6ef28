import { State } from '@/ui/State'
import type { Tone } from '@/ui/tones'

/** What becomes of documents, in the words of the backend. What isn't named here is grey. */
const TONES: Record<string, Tone> = {
  scheduled: 'info',
  in_transit: 'info',
  in_progress: 'info',
  publishing: 'warning',
  published: 'success',
  applied: 'success',
  approved: 'success',
  received: 'success',
  completed: 'success',
  posted: 'success',
}
const NEEDS: Record<string, 'soon' | 'now'> = { pending: 'soon', failed: 'now', rejected: 'now' }

/** How far a document is, the same colour in every list. */
export const StatusBadge = ({ status }: { status: string | null }) =>
  status && (
    <State needs={NEEDS[status]} tone={TONES[status]}>
      {status.replaceAll('_', ' ')}
    </State>
  )
