import { useQuery, useQueryClient } from '@tanstack/react-query'
import { LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { backendNow } from '@/device/backendClock'
import type { CachedPayout } from '@/device/drawerPayouts'
import { printPayoutSlip } from '@/printing/slips/payoutSlip'
import { failureText } from '@/shared/failures/failures'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Skeleton } from '@/ui/page/Skeleton'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { SHEET, SHEET_TAB } from '../payment/sheet'
import { amountOf } from '../payment/tenderChoice'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { DrawerPayoutsList } from './DrawerPayoutsList'
import { PayoutFields } from './PayoutFields'
import {
  emptyForm,
  formOf,
  PAYOUT_KINDS,
  type PayoutAccounts,
  type PayoutForm,
  type PayoutKind,
  payoutDay,
  payoutSlip,
  problemOf,
  readPayoutAccounts,
  readPayouts,
  savePayout,
} from './payouts'

/** Logs cash that leaves the drawer: petty cash, a supplier who is paid, a drop to the safe. */
export default function PayFromDrawerDialog() {
  const { open, onOpenChange, input } = useTillDialog('payFromDrawer')
  const session = useTillState(({ place }) => place.session)
  if (!open || !session?.branch_id || !session.terminal_id) return null
  return (
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent {...TAKES_NO_SCANS} className={SHEET} holdsPage={false}>
        <PayFromDrawer
          branchId={session.branch_id}
          terminalId={session.terminal_id}
          given={input?.corrected ?? null}
          onClose={() => onOpenChange(false)}
        />
      </DialogContent>
    </Dialog>
  )
}

interface PayFromDrawerProps {
  branchId: string
  terminalId: string
  /** To be corrected, as somebody chose it elsewhere. */
  given: CachedPayout | null
  onClose: () => void
}

function PayFromDrawer({ branchId, terminalId, given, onClose }: PayFromDrawerProps) {
  const accounts = useQuery({
    queryKey: ['payout-accounts', branchId],
    queryFn: () => readPayoutAccounts(branchId),
    staleTime: 0,
  })
  const payouts = usePayouts(branchId, terminalId)
  // The accounts say what is left in them.
  const refresh = () => void Promise.all([payouts.refresh(), accounts.refetch()])
  const { form, change, corrected, correct, isBusy, save } = usePayoutForm(given, accounts.data, () => {
    refresh()
    if (given) onClose()
  })
  const waits = corrected ? 'Saving…' : 'Logging…'
  return (
    <>
      <DialogHeader>
        <DialogTitle className="text-2xl leading-8">
          {corrected ? 'Edit Pay from Drawer' : 'Pay from Drawer'}
        </DialogTitle>
        <DialogDescription>
          {corrected
            ? 'Saving will void the original entry and re-post the new values. A fresh slip will be printed.'
            : 'Log cash leaving the till. This is included in tonight’s cash-up. A slip will print on save.'}
        </DialogDescription>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-3 sm:pr-2 sm:pb-2">
        <Tabs value={form.kind} onValueChange={(kind) => change({ kind: kind as PayoutKind })}>
          <TabsList className="w-full bg-key">
            {Object.entries(PAYOUT_KINDS).map(([kind, { tab }]) => (
              <TabsTrigger key={kind} value={kind} className={SHEET_TAB}>
                {tab}
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
        <form
          className="grid min-h-0 flex-1 gap-x-6 gap-y-3 sm:grid-cols-[1fr_22.9375rem] sm:grid-rows-[1fr_auto]"
          onSubmit={(event) => {
            event.preventDefault()
            void save()
          }}
        >
          <div className="flex min-h-0 flex-col max-sm:order-last">
            {!given &&
              (payouts.data ? (
                <DrawerPayoutsList
                  payouts={payouts.data}
                  accounts={accounts.data}
                  isBusy={isBusy}
                  onChanged={refresh}
                  onEdit={correct}
                />
              ) : (
                <Skeleton className="h-24" />
              ))}
          </div>
          <div className="grid content-start gap-1.5">
            <PayoutFields form={form} onChange={change} accounts={accounts.data} />
          </div>
          <div className="flex gap-2">
            <Button variant="outline" className="h-18 px-6 text-lg" disabled={isBusy} onClick={onClose}>
              Close
            </Button>
            {corrected && !given && (
              <Button
                variant="outline"
                className="h-18 px-6 text-lg"
                disabled={isBusy}
                onClick={() => correct(null)}
              >
                Cancel edit
              </Button>
            )}
          </div>
          <Button
            type="submit"
            // What is missing is said when it is pressed.
            variant={problemOf(form) ? 'outline' : 'default'}
            className="h-18 text-2xl"
            disabled={isBusy}
          >
            {isBusy && <LoaderCircle aria-hidden className="animate-spin" />}
            {isBusy ? waits : corrected ? 'Save changes' : 'Log pay-out'}
          </Button>
        </form>
      </DialogBody>
    </>
  )
}

/** Those of this till and the day of its shift. */
function usePayouts(branchId: string, terminalId: string) {
  const client = useQueryClient()
  const day = payoutDay(useTill())
  const queryKey = ['drawer_payouts', branchId, terminalId, day]
  const { data } = useQuery({
    queryKey,
    queryFn: () => readPayouts(branchId, terminalId, day),
    staleTime: 0,
  })
  return { data, refresh: () => client.invalidateQueries({ queryKey }) }
}

function usePayoutForm(
  given: CachedPayout | null,
  accounts: PayoutAccounts | undefined,
  onSaved: () => void,
) {
  const till = useTill()
  const [corrected, setCorrected] = useState(given)
  const [form, setForm] = useState(() => (given ? formOf(given) : emptyForm()))
  const [isBusy, setBusy] = useState(false)

  function correct(payout: CachedPayout | null) {
    setCorrected(payout)
    setForm(payout ? formOf(payout) : emptyForm(form.kind))
  }

  async function save() {
    const problem = problemOf(form)
    if (isBusy) return
    if (problem) {
      notify.error(problem)
      return
    }
    setBusy(true)
    try {
      const { id, isBooked } = await savePayout(till, form, corrected)
      tellSaved(form, isBooked)
      const saved = { id, client_payout_id: id, created_at: backendNow().toISOString() }
      void printPayoutSlip(payoutSlip(till, form, saved, accounts)).catch((error) => {
        console.warn('[PayFromDrawer] Slip print failed:', error)
        notify.error('Pay-out logged, but the slip could not be printed', { description: failureText(error) })
      })
      correct(null)
      onSaved()
    } catch (error) {
      notify.error(failureText(error, 'Could not log drawer pay-out'))
    }
    setBusy(false)
  }
  const change = (changes: Partial<PayoutForm>) => setForm((known) => ({ ...known, ...changes }))
  return { form, change, corrected, correct, isBusy, save }
}

function tellSaved({ kind, amount }: PayoutForm, isBooked: boolean): void {
  const sum = money(amountOf(amount))
  if (isBooked) {
    notify.success(`${PAYOUT_KINDS[kind].name} of ${sum} logged`)
    return
  }
  const reason = navigator.onLine
    ? 'Cloud unreachable — will sync when back online'
    : 'Will sync when back online'
  notify.success(`Pay-out of ${sum} queued`, { description: reason })
}
