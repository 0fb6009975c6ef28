import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { counted } from '@/shared/counted'
import { dateTime } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { useSave } from '@/ui/record/useSave'
import { State } from '@/ui/State'
import { checkProofs, deliveriesOf, type Proof, proofsOf } from './deliveries'
import { runsOf } from './schedules'

function verdictOf({ status, confirmed_at }: Proof) {
  if (confirmed_at) return 'Verified'
  return status === 'sent' ? 'Sent (unverified)' : 'Failed'
}

const NEEDS = { Verified: undefined, 'Sent (unverified)': 'soon', Failed: 'now' } as const

const COLUMNS: DataColumn<Proof>[] = [
  { key: 'started_at', header: 'Sent', width: 170, cell: ({ started_at }) => dateTime(started_at) },
  { key: 'report_key', header: 'Report', hideOnPhone: true, searchable: true },
  { key: 'email', header: 'Recipient', searchable: true },
  {
    key: 'verified',
    header: 'Verified',
    width: 150,
    value: verdictOf,
    cell: (proof) => {
      const verdict = verdictOf(proof)
      return (
        <span title={proof.error}>
          <State needs={NEEDS[verdict]}>{verdict}</State>
        </span>
      )
    },
  },
  {
    key: 'message_id',
    header: 'Message ID',
    width: 130,
    hideOnPhone: 'entirely',
    cell: ({ message_id }) => message_id ?? '—',
  },
]

/** Whether each mail was handed to the sending service. Where it was and nobody has it, his mailbox has filed it away. */
export function DeliveryProof({ tenantId }: { tenantId: string }) {
  const { data: runs, error, refetch } = useQuery(runsOf(tenantId))
  const { data: deliveries } = useQuery(deliveriesOf(tenantId))
  const proofs = useMemo(() => runs && deliveries && proofsOf(runs, deliveries), [runs, deliveries])
  const checking = useSave(checkProofs, {
    success: (gaps) =>
      gaps > 0 ? `${counted(gaps, 'audit gap')} found — alerts raised` : 'No audit gaps detected',
    failure: 'Audit gap check failed',
  })
  return (
    <div className="grid grid-cols-1 gap-4">
      <Alert title="Email not in your inbox?">
        Reports come with an attached file, which some mailboxes put into Spam or Promotions. Search all
        folders for the report's name, and mark the message as "Not spam". "Verified" means that the mail
        service has taken it.
      </Alert>
      <DataTable
        label="Delivery Proof"
        name="proofs"
        rows={proofs}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        toolbar={
          <Button
            size="sm"
            variant="outline"
            disabled={checking.isPending}
            onClick={() => checking.mutate(undefined)}
          >
            Run Full Check + Raise Alerts
          </Button>
        }
        empty={{ title: 'No scheduled runs in this window' }}
      />
    </div>
  )
}
