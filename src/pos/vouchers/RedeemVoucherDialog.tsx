/*
 * Finds a voucher by its code and puts it towards the sale. Typed, scanned and on-screen keyboard
 * input all end in `find`, which keeps what `onFind` returns. The amount is worked out from that
 * voucher and `saleTotal` at every drawing, while `onApply` is handed the voucher itself and not
 * the amount. Finding and applying both run through `work`, so they share one busy state and one
 * error text.
 */
import { Keyboard, Search } from 'lucide-react'
import { useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { OnScreenKeyboardDialog } from '@/ui/touch/OnScreenKeyboardDialog'
import { SHEET } from '../payment/sheet'
import type { FoundVoucher } from './redeemVoucher'

interface RedeemVoucherProps {
  /** What is to be paid. */
  saleTotal: number
  /** Both throw with what went wrong. */
  onFind: (code: string) => Promise<FoundVoucher>
  /**
   * Success doesn't close the dialog, which is left to the caller; a rejection shows its text and
   * keeps the voucher for another try.
   */
  onApply: (voucher: FoundVoucher) => Promise<void>
}

/** Looks a voucher up, and lets it pay as much of the sale as it can. */
export function RedeemVoucherDialog({
  open,
  onOpenChange,
  ...props
}: RedeemVoucherProps & { open: boolean; onOpenChange: (open: boolean) => void }) {
  // Unmounts `RedeemVoucher` together with its state, so the next opening starts without the
  // former code, voucher or error.
  if (!open) return null
  return (
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent className={SHEET} holdsPage={false} aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle className="text-4xl leading-11 tracking-tight">Redeem Voucher</DialogTitle>
        </DialogHeader>
        <DialogBody className="flex flex-col sm:pr-2 sm:pb-2">
          <RedeemVoucher {...props} />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

function RedeemVoucher({ saleTotal, onFind, onApply }: RedeemVoucherProps) {
  const [code, setCode] = useState('')
  const [voucher, setVoucher] = useState<FoundVoucher | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [busy, setBusy] = useState<'finding' | 'applying' | null>(null)
  const [isKeyboardOpen, setKeyboardOpen] = useState(false)
  // The smaller of the two: a balance of 50 against a sale of 30 applies 30, and so does 30
  // against 50.
  const applied = voucher ? Math.min(voucher.balance, saleTotal) : 0

  // A call that finds the dialog busy is dropped, not queued. Failures end here as the error text,
  // so callers needn't await or catch, and the busy state is lifted either way.
  async function work(what: 'finding' | 'applying', action: () => Promise<void>) {
    if (busy) return
    setBusy(what)
    setError(null)
    await action().catch((failure) => setError(failureText(failure)))
    setBusy(null)
  }
  // Editing the code drops a voucher already found, which disables the apply button until another
  // search succeeds.
  function type(text: string) {
    setCode(text.toUpperCase())
    setVoucher(null)
    setError(null)
  }
  function find(wanted = code) {
    if (!wanted.trim()) return
    void work('finding', async () => {
      // Cleared first, so a failed search leaves no earlier voucher to apply. It also changes the
      // button's key, so finding the same voucher again mounts the button anew and focuses it.
      setVoucher(null)
      setVoucher(await onFind(wanted))
    })
  }
  return (
    <>
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          event.preventDefault()
          find()
        }}
      >
        <Input
          autoFocus
          autoComplete="off"
          spellCheck={false}
          aria-label="Voucher code"
          aria-invalid={error !== null}
          aria-describedby="voucher-problem"
          placeholder="Enter or scan voucher code..."
          className="h-18 font-mono text-2xl"
          value={code}
          onValueChange={type}
        />
        <Button
          variant="outline"
          className="size-18 px-0"
          aria-label="Open on-screen keyboard"
          onClick={() => setKeyboardOpen(true)}
        >
          <Keyboard aria-hidden className="size-6!" />
        </Button>
        <Button type="submit" variant="outline" className="h-18 px-6 text-lg" disabled={busy !== null}>
          <Search aria-hidden />
          Find
        </Button>
      </form>
      {isKeyboardOpen && (
        <OnScreenKeyboardDialog
          open
          onOpenChange={setKeyboardOpen}
          title="Voucher Code"
          initialValue={code}
          submitLabel="Find"
          onSubmit={(text) => {
            type(text)
            // The text is passed on because `code` still holds the value of this drawing; `find()`
            // alone would search for what stood there before.
            find(text.toUpperCase())
          }}
        />
      )}
      <p id="voucher-problem" role="alert" className="min-h-14 py-2 text-destructive text-lg">
        {error}
      </p>
      {/* Where the payment that follows has its own figures and its button. */}
      <div className="mt-auto grid w-full gap-4 self-end sm:w-[22.9375rem]">
        <div className="grid gap-1 text-lg" role="status">
          <Amount name="Sale Total" amount={money(saleTotal)} />
          {voucher && <Balance balance={voucher.balance} applied={applied} saleTotal={saleTotal} />}
        </div>
        <Button
          // Under the finger or the Enter that has looked for it.
          key={voucher?.id}
          autoFocus={voucher !== null}
          className="h-18 text-2xl tabular-nums"
          disabled={!voucher || busy !== null}
          onClick={() => voucher && void work('applying', () => onApply(voucher))}
        >
          {busy === 'applying'
            ? 'Redeeming...'
            : voucher
              ? `Apply ${money(applied)} Voucher`
              : 'Apply Voucher'}
        </Button>
      </div>
    </>
  )
}

/** As the backend has it: a cent stays on the old voucher. */
const WORTH_A_SLIP = 0.01

function Balance({ balance, applied, saleTotal }: { balance: number; applied: number; saleTotal: number }) {
  // At most one of these is above zero, as `applied` equals the smaller side: 50 against 30 leaves
  // 20 on the voucher and nothing missing, 30 against 50 leaves nothing and 20 missing. Rounding
  // keeps floating-point remnants from showing up as an amount still to pay.
  const [left, missing] = [roundCents(balance - applied), roundCents(saleTotal - applied)]
  return (
    <>
      <Amount name="Voucher Balance" amount={money(balance)} />
      <Amount name="Amount to Apply" amount={money(-applied)} />
      {left > WORTH_A_SLIP && <Amount name="New voucher will print for" amount={money(left)} />}
      {missing > 0 && (
        <p className="border-t pt-2 font-medium">Remaining {money(missing)} must be paid by cash/card</p>
      )}
    </>
  )
}

const Amount = ({ name, amount }: { name: string; amount: string }) => (
  <p className="flex justify-between gap-4 tabular-nums">
    <span className="text-muted-foreground">{name}</span>
    <span className="font-semibold">{amount}</span>
  </p>
)
