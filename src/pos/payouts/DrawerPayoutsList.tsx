import { Pencil, Printer, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { CachedPayout } from '@/device/drawerPayouts'
import { printPayoutSlip } from '@/printing/slips/payoutSlip'
import { clockTime } from '@/shared/clockTime'
import { failureText } from '@/shared/failures/failures'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { useTill } from '../till/useTill'
import { formOf, isCounted, type PayoutAccounts, payoutSlip, readPayoutAccounts } from './payouts'
import { VoidPayoutQuestion } from './VoidPayoutQuestion'

interface DrawerPayoutsListProps {
  payouts: readonly CachedPayout[]
  /** For the names on a slip that is printed again. Without them they are read when it is. */
  accounts?: PayoutAccounts
  /** Called after a pay-out was voided. */
  onChanged?: () => void
  /** Offers to correct a pay-out. */
  onEdit?: (payout: CachedPayout) => void
  isBusy?: boolean
}

/** What has left the drawer, in the order in which it is given. It fills its place and scrolls in it. */
export function DrawerPayoutsList({ payouts, accounts, onChanged, onEdit, isBusy }: DrawerPayoutsListProps) {
  const till = useTill()
  const [voiding, setVoiding] = useState<CachedPayout | null>(null)
  const total = money(roundCents(payouts.reduce((sum, { amount }) => sum + (amount || 0), 0)))
  if (payouts.length === 0) {
    return (
      <p className="rounded-md border border-dashed px-4 py-8 text-center text-muted-foreground">
        No pay-outs from drawer for this trading day.
      </p>
    )
  }

  async function reprint(payout: CachedPayout) {
    try {
      const named = accounts ?? (await readPayoutAccounts(payout.branch_id).catch(() => undefined))
      await printPayoutSlip(payoutSlip(till, formOf(payout), payout, named))
    } catch (error) {
      notify.error(failureText(error, 'Could not reprint slip'))
    }
  }
  return (
    <section aria-label="Pay-outs from Drawer" className="flex min-h-0 flex-col">
      <h3 className="flex flex-wrap items-baseline justify-between gap-x-3 border-b pb-2">
        <span className="font-semibold">Pay-outs from Drawer</span>
        <span className="text-muted-foreground text-sm tabular-nums">
          {payouts.length} {payouts.length === 1 ? 'entry' : 'entries'} · {total}
        </span>
      </h3>
      <ul className="min-h-0 overflow-y-auto overscroll-contain">
        {payouts.map((payout) => {
          const keys = { isBusy, name: payout.reason || money(payout.amount) }
          return (
            <li key={payout.id} className="border-hairline border-b py-2">
              <div className="flex items-baseline justify-between gap-3">
                <p className="wrap-anywhere min-w-0">{payout.reason || '—'}</p>
                <p className="shrink-0 font-semibold tabular-nums">{money(-payout.amount)}</p>
              </div>
              <div className="flex items-center gap-1">
                <p className="wrap-anywhere min-w-0 flex-1 text-muted-foreground text-sm tabular-nums">
                  {(payout.kind || 'payout').toUpperCase()} · {clockTime(payout.created_at)}
                  {payout.reference && ` · Ref ${payout.reference}`}
                </p>
                <RowKey {...keys} label="Reprint slip" icon={Printer} onClick={() => void reprint(payout)} />
                {onEdit && !isCounted(till, payout) && (
                  <RowKey
                    {...keys}
                    label="Edit (void + re-enter)"
                    icon={Pencil}
                    onClick={() => onEdit(payout)}
                  />
                )}
                {!isCounted(till, payout) && (
                  <RowKey {...keys} label="Void / delete" icon={Trash2} onClick={() => setVoiding(payout)} />
                )}
              </div>
            </li>
          )
        })}
      </ul>
      <p className="flex justify-between gap-3 border-foreground/60 border-t pt-2 font-semibold tabular-nums">
        <span>Total Paid Out</span>
        {total}
      </p>
      <VoidPayoutQuestion payout={voiding} onClose={() => setVoiding(null)} onVoided={onChanged} />
    </section>
  )
}

interface RowKeyProps {
  label: string
  /** Of the pay-out, for who can't see the row. */
  name: string
  icon: typeof Pencil
  isBusy?: boolean
  onClick: () => void
}

const RowKey = ({ label, name, icon: Icon, isBusy, onClick }: RowKeyProps) => (
  // The list is scrolled by the finger that would press it.
  <Button
    variant="outline"
    size="icon"
    aria-label={`${label}: ${name}`}
    title={label}
    instantTouch={false}
    disabled={isBusy}
    onClick={onClick}
  >
    <Icon aria-hidden className="size-5!" />
  </Button>
)
