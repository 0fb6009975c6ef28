import { useQuery } from '@tanstack/react-query'
import { dateTime, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { type CentreReply, centreKey, invokeAppOperations } from '../app/appOperations'

type Request = CentreReply<'patron_360'>['deletionRequests'][number]
type Delivery = CentreReply<'issue_wallet_settlement_voucher'>['delivery']

const REFRESH = ['app-operations']

const isActive = ({ status }: { status: string }) => status === 'issued' || status === 'reissued'

const undelivered = ({ status, error }: Delivery, isNew = false) =>
  `${isNew ? 'New voucher' : 'Voucher'} created, but delivery ${status}${error ? ` (${error})` : ''}. Reissue to retry.`

/** What became of the wallet of a member who asked to be forgotten. The code of a voucher is his alone. */
export function SettlementVouchers({ customerId, request }: { customerId: string; request: Request }) {
  const {
    data,
    error: failure,
    refetch,
  } = useQuery({
    queryKey: centreKey('wallet_settlement_vouchers', customerId, request.id),
    queryFn: () =>
      invokeAppOperations('wallet_settlement_vouchers', customerId, { deletionRequestId: request.id }),
  })
  const issuing = useSave(
    () =>
      invokeAppOperations('issue_wallet_settlement_voucher', customerId, { deletionRequestId: request.id }),
    {
      success: ({ reused, delivery }) => ({
        title: reused ? 'Voucher already issued' : 'Voucher issued',
        description:
          delivery.status === 'sent'
            ? 'A secure link was sent to the member’s verified mobile number.'
            : undelivered(delivery),
      }),
      failure: 'Could not issue voucher',
      refresh: REFRESH,
    },
  )
  const reissuing = useSave(
    (settlementVoucherId: string) =>
      invokeAppOperations('reissue_wallet_settlement_voucher', customerId, { settlementVoucherId }),
    {
      success: ({ delivery }) => ({
        title: 'Voucher reissued',
        description:
          delivery.status === 'sent'
            ? 'A new secure link was sent. The previous code no longer works.'
            : undelivered(delivery, true),
      }),
      failure: 'Could not reissue',
      refresh: REFRESH,
    },
  )
  const vouchers = data?.vouchers ?? []
  const mayIssue = data && (request.wallet_balance_cents > 0 || !vouchers.some(isActive))
  return (
    <Section
      title="Wallet settlement"
      note="Residual value is issued as a single-use store voucher, valid for at least three years (CPA s63). The link is opaque and bearer-secure; the code is never shown in the SMS preview."
      action={
        mayIssue && (
          <Button size="sm" disabled={issuing.isPending} onClick={() => issuing.mutate()}>
            Issue store voucher
          </Button>
        )
      }
    >
      {failure && !data && <LoadError what="The settlement history" error={failure} onRetry={refetch} />}
      {!failure && !data && <p className="text-muted-foreground">Loading settlement history…</p>}
      {data && vouchers.length === 0 && <p className="text-muted-foreground">No voucher issued yet.</p>}
      <ul className="divide-y divide-hairline">
        {vouchers.map((voucher) => (
          <li key={voucher.id} className="flex items-center justify-between gap-4 py-2">
            <div>
              <p className="flex flex-wrap items-baseline gap-x-3">
                <span className="font-medium tabular-nums">{money(voucher.amount_cents / 100)}</span>
                <State>{voucher.status}</State>
                <span>issued {dateTime(voucher.created_at)}</span>
                <State needs={voucher.delivery_status === 'failed' ? 'now' : undefined}>
                  delivery: {voucher.delivery_status}
                </State>
                {voucher.reissue_count > 0 && <span>reissue #{voucher.reissue_count}</span>}
              </p>
              <p className="text-muted-foreground text-xs">
                Link expires {dateTime(voucher.token_expires_at)} · value valid until{' '}
                {day(voucher.value_expires_at)}
                {voucher.redeemed_at && ` · redeemed ${dateTime(voucher.redeemed_at)}`}
              </p>
            </div>
            {isActive(voucher) && (
              <Button
                size="sm"
                variant="outline"
                disabled={reissuing.isPending}
                onClick={() => reissuing.mutate(voucher.id)}
              >
                Reissue link
              </Button>
            )}
          </li>
        ))}
      </ul>
    </Section>
  )
}
