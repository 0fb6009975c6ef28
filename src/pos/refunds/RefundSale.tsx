/*
 * Takes a cashier through the refund of one sale: the sale is read, lines and a reason are picked,
 * then a tender is chosen and the request goes out. Choice holds what was picked and is mounted
 * anew for each fresh read, so picks made against old figures don't outlive them. Till actions go
 * through run, which keeps the caller's busy flag set until they end. ask settles the outcome:
 * done calls onDone, refused reads the sale again, and unanswered keeps the same request for
 * another try.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { askAtTill } from '@/device/terminalProxy'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useTill } from '../till/useTill'
import { type ChosenRefund, chooseRefund, giveRefund, resumeRefund } from './giveRefund'
import { RefundLines } from './RefundLines'
import { Amount, RefundReason, RefundTenders, Unanswered } from './RefundSteps'
import { firstPicks, type Picks, type RefundableSale, refundAmount, unitsReturned } from './refundChoice'
import { WaitingRefunds } from './WaitingRefunds'

interface RefundSaleProps {
  branchId: string
  saleId: string
  isBusy: boolean
  setBusy: (isBusy: boolean) => void
  onBack: () => void
  /** The money is on its way to the customer. */
  onDone: () => void
}

export function RefundSale({ branchId, saleId, ...props }: RefundSaleProps) {
  const sale = useQuery({
    queryKey: ['sales', 'refund', saleId],
    queryFn: () => askAtTill('read_sale', branchId, { saleId }),
    // What another till refunded a minute ago isn't there any more.
    gcTime: 0,
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  const back = (
    <Button
      variant="outline"
      className="h-18 justify-self-start px-8 text-lg"
      disabled={props.isBusy}
      onClick={props.onBack}
    >
      Back
    </Button>
  )
  // Data is tested before the error: when a later read fails, the query still holds the earlier
  // data, so the choice stays on screen. LoadError is for a first read that failed.
  if (sale.data) {
    // Read again after a refusal, it is another question.
    return <Choice key={sale.dataUpdatedAt} {...props} sale={sale.data} back={back} />
  }
  return (
    <div className="grid flex-1 content-between gap-4">
      {sale.error ? (
        <LoadError what="The sale" error={sale.error} onRetry={sale.refetch} />
      ) : (
        <Skeleton className="h-56 w-full sm:w-80" />
      )}
      {back}
    </div>
  )
}

interface ChoiceProps extends Omit<RefundSaleProps, 'branchId' | 'saleId' | 'onBack'> {
  sale: RefundableSale
  back: React.ReactNode
}

function Choice({ sale, back, isBusy, setBusy, onDone }: ChoiceProps) {
  const till = useTill()
  const client = useQueryClient()
  // Starts with the one line that has something left, in full, or with nothing when there are
  // several. The initialiser runs once per mount, so a sale that was read again gets new picks
  // through the key set in RefundSale.
  const [picks, setPicks] = useState<Picks>(() => firstPicks(sale))
  const [units, setUnits] = useState<ReadonlySet<string>>(new Set())
  const [reason, setReason] = useState('')
  const [isTendering, setTendering] = useState(false)
  // The whole request, with its refundId. Asking again must send this object: going through
  // chooseRefund once more would make a new id, and so a second refund.
  const [unanswered, setUnanswered] = useState<ChosenRefund | null>(null)
  const amount = refundAmount(sale, picks)
  // Null while serials still have to be named: with units A and B sold and one of the two picked,
  // it stays null until exactly one is chosen. An empty list is fine and means that no numbered
  // units come back.
  const stockUnitIds = unitsReturned(sale, picks, units)
  const { order_number, total_amount, created_at } = sale.sale

  async function run(action: () => Promise<unknown>) {
    // The flag lives with the caller, so it outlasts a remount of Choice while the sale is read
    // again.
    if (isBusy) return
    setBusy(true)
    await action().finally(() => setBusy(false))
  }
  async function ask(chosen: ChosenRefund | null) {
    // Null comes from chooseRefund when it was stopped or not allowed. Nothing was sent, so the
    // tenders stay on screen.
    if (!chosen) return
    const outcome = await giveRefund(till, chosen)
    setUnanswered(outcome === 'unanswered' ? chosen : null)
    if (outcome === 'done') onDone()
    // The key is a prefix of the one in RefundSale, so this reads the shown sale again, along with
    // other active queries under 'sales'. Awaiting it keeps the till busy until the new figures
    // are there.
    if (outcome === 'refused') await client.invalidateQueries({ queryKey: ['sales'] })
  }

  if (isTendering) {
    return (
      <div className="flex min-h-0 flex-1 gap-4 overflow-y-auto max-sm:flex-col sm:items-end sm:justify-between">
        <Button
          variant="outline"
          className="h-18 px-8 text-lg"
          // What may have been made can't be changed any more.
          disabled={isBusy || unanswered !== null}
          onClick={() => setTendering(false)}
        >
          ← Back to items
        </Button>
        {unanswered ? (
          <Unanswered amount={amount} isBusy={isBusy} onAskAgain={() => void run(() => ask(unanswered))} />
        ) : (
          <RefundTenders
            orderNumber={order_number}
            amount={amount}
            isBusy={isBusy}
            onChoose={(tender) =>
              void run(async () => {
                // Next stays disabled while stockUnitIds is null, and picks can't change on this
                // step, so the empty list here only satisfies the type.
                const chosen = { picks, stockUnitIds: stockUnitIds ?? [], reason: reason.trim(), tender }
                await ask(await chooseRefund(till, sale, chosen))
              })
            }
          />
        )}
      </div>
    )
  }
  return (
    <div className="grid min-h-0 flex-1 gap-x-6 gap-y-4 overflow-y-auto sm:grid-cols-[1fr_22rem] sm:overflow-hidden">
      <div className="flex flex-col gap-3 sm:min-h-0">
        <p className="tabular-nums">
          <span className="block font-semibold text-lg leading-6">Order: {order_number}</span>
          {money(total_amount)} — {dateTime(created_at)}
        </p>
        <div className="sm:min-h-0 sm:flex-1 sm:overflow-y-auto sm:overscroll-contain">
          <WaitingRefunds
            refunds={sale.refunds}
            isBusy={isBusy}
            onResume={(refundId, isOwed) =>
              void run(async () => {
                // Its money is paid out by the cart, and only a voucher is printed without.
                if (isOwed && till.cart.refusesChange()) return
                if (await resumeRefund(till, refundId)) onDone()
              })
            }
          />
          <fieldset disabled={isBusy} className="min-w-0">
            <RefundLines sale={sale} picks={picks} onPick={setPicks} units={units} onChooseUnits={setUnits} />
          </fieldset>
        </div>
        <div>{back}</div>
      </div>
      <div className="flex flex-col gap-4">
        <RefundReason reason={reason} onChange={setReason} />
        <div className="mt-auto grid gap-2">
          <Amount amount={amount}>Refund:</Amount>
          <Button
            className="h-18 text-xl"
            disabled={isBusy || amount <= 0 || !reason.trim() || stockUnitIds === null}
            onClick={() => setTendering(true)}
          >
            Next: Choose Tender →
          </Button>
        </div>
      </div>
    </div>
  )
}
