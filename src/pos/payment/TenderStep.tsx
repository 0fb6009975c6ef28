import {
  Banknote,
  CreditCard,
  type LucideIcon,
  QrCode,
  Smartphone,
  Split,
  Ticket,
  UserRound,
  Zap,
} from 'lucide-react'
import type { ComponentProps, KeyboardEvent, ReactNode } from 'react'
import type { AppliedVoucher, CartState } from '@/sale/cart/cart'
import type { PaidBack } from '@/sale/payingBack'
import type { TillAppWallet, TillPatronAccount } from '@/sale/saleSnapshot'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import type { PaymentStep } from './PaymentDialog'
import { CHARGED_TENDERS } from './paymentChoices'
import type { StepProps } from './tenderChoice'

export interface TenderProps extends Omit<StepProps, 'back'> {
  /** Set when the customer gets money: where it goes. */
  paidBack?: PaidBack | null
  /** Has paid what is missing in the total. */
  voucher?: AppliedVoucher | null
  onVoucherOff?: () => void
  /** What was paid in the web shop, and isn't in the total any more. */
  paidOnline?: number
  patronAccount?: TillPatronAccount | null
  patronWallet?: TillAppWallet | null
  /** Has paid for this sale, or may have: its balance no longer says whether it can. */
  chargedTender?: CartState['chargedTender']
  zapperEnabled?: boolean
  yocoEnabled?: boolean
  /** Closes the dialog and goes on to the voucher. */
  onVoucherRedeem?: () => void
  choose: (step: PaymentStep) => void
}

const PAY = 'h-18 flex-1 text-2xl [&_svg]:size-6'

/** From the lower right on. */
const ROW = 'flex flex-row-reverse flex-wrap-reverse gap-x-6 gap-y-2'
/** The right one is as wide as the order under it. */
const COLUMNS = 'w-full sm:odd:w-[22.9375rem] sm:even:w-[calc(100%-24.4375rem)]'

const CHARGED_NOTE = 'Press again: it is charged once'

export function TenderStep({
  total,
  isBusy,
  complete,
  choose,
  patronAccount,
  patronWallet,
  chargedTender,
  zapperEnabled,
  yocoEnabled,
  onVoucherRedeem,
  voucher,
  onVoucherOff,
  paidOnline = 0,
}: TenderProps) {
  const isPaid = total === 0
  const paidBy = paidOnline > 0 ? 'paid_online' : voucher ? 'voucher' : 'cash'
  return (
    // Cash and card lie under the finger that has pressed them in the order; the rest grows upwards from there.
    <div
      role="toolbar"
      aria-label="Tender"
      className="flex flex-1 flex-col-reverse gap-2"
      onKeyDown={moveWithArrows}
    >
      <div className={ROW}>
        {isPaid ? (
          <Button
            autoFocus
            className={`${PAY} ${COLUMNS}`}
            disabled={isBusy}
            onClick={() => complete({ paymentMethod: paidBy })}
          >
            Complete Sale
          </Button>
        ) : (
          // Whoever is quick has pressed "Cash" twice before he sees this.
          <CashOrCard data-same-again onChoose={choose} />
        )}
        {!isPaid && <Tender icon={Split} name="Split Tender" onPress={() => choose('split')} />}
      </div>
      <div className={ROW}>
        {zapperEnabled && (
          <Tender
            icon={QrCode}
            name={
              <>
                Zapper <Zap aria-hidden className="inline size-4! align-[-1px]" />
              </>
            }
            note="QR Code Payment"
            disabled={isBusy}
            onPress={() => complete({ paymentMethod: 'zapper' })}
          />
        )}
        {yocoEnabled && (
          <Tender
            icon={CreditCard}
            name="Yoco ●"
            note="Card Machine / Online"
            disabled={isBusy}
            onPress={() => complete({ paymentMethod: 'yoco' })}
          />
        )}
        {patronAccount?.status === 'active' && (
          <Tender
            icon={UserRound}
            name={CHARGED_TENDERS.account}
            note={chargedTender === 'account' ? CHARGED_NOTE : accountNote(patronAccount)}
            disabled={isBusy || (chargedTender !== 'account' && isOverLimit(patronAccount, total))}
            onPress={() => complete({ paymentMethod: 'account' })}
          />
        )}
        {patronWallet && (
          <Tender
            icon={Smartphone}
            name={CHARGED_TENDERS.wallet}
            note={chargedTender === 'wallet' ? CHARGED_NOTE : walletNote(patronWallet, total)}
            disabled={isBusy || (chargedTender !== 'wallet' && !canPay(patronWallet, total))}
            onPress={() => complete({ paymentMethod: 'wallet' })}
          />
        )}
        {voucher && (
          <Tender
            icon={Ticket}
            name="Take Voucher Off"
            note={`${money(voucher.amount)} is paid with it`}
            disabled={isBusy}
            onPress={onVoucherOff}
          />
        )}
        {onVoucherRedeem && (
          <Tender
            icon={Ticket}
            name="Redeem Voucher"
            note="Apply refund voucher to sale"
            disabled={isBusy}
            onPress={onVoucherRedeem}
          />
        )}
      </div>
    </div>
  )
}

interface CashOrCardProps extends ComponentProps<'div'> {
  disabled?: boolean
  onChoose: (method: 'cash' | 'card') => void
}

export function CashOrCard({ disabled, onChoose, ...props }: CashOrCardProps) {
  return (
    <div {...props} className={`flex gap-px ${COLUMNS}`}>
      <Button
        autoFocus
        disabled={disabled}
        className={`${PAY} rounded-r-none`}
        onClick={() => onChoose('cash')}
      >
        <Banknote aria-hidden />
        Cash
      </Button>
      <Button disabled={disabled} className={`${PAY} rounded-l-none`} onClick={() => onChoose('card')}>
        <CreditCard aria-hidden />
        Card
      </Button>
    </div>
  )
}

/** Where it needs two lines, no amount is parted from what it is, and the second doesn't begin with a dot. */
const noteOf = (...parts: string[]) => parts.map((part) => part.replace(': ', ':\u00a0')).join('\u00a0• ')

function accountNote({ patronName, balance, credit_limit }: TillPatronAccount): string {
  const available = Math.max(0, credit_limit - balance)
  return noteOf(patronName ?? 'Account', `Bal: ${money(balance)}`, `Avail: ${money(available)}`)
}

const isOverLimit = ({ balance, credit_limit }: TillPatronAccount, total: number) =>
  roundCents(balance + total) > credit_limit

/** Wallets are kept in fractions of a cent. */
const isShort = ({ balance }: TillAppWallet, total: number) => balance + 0.005 < total

const canPay = (wallet: TillAppWallet, total: number) => wallet.status === 'active' && !isShort(wallet, total)

function walletNote(wallet: TillAppWallet, total: number): string {
  const parts = [wallet.memberName || 'App member', `Wallet: ${money(wallet.balance)}`]
  if (wallet.status !== 'active') parts.push('wallet not active')
  else if (isShort(wallet, total)) parts.push(`short ${money(total - wallet.balance)}`)
  return noteOf(...parts)
}

interface TenderButtonProps {
  icon: LucideIcon
  name: ReactNode
  note?: string
  disabled?: boolean
  onPress?: () => void
}

/** Only the offer fades: what stands under it says why it can't be taken. */
const FADED = 'in-disabled:opacity-50'

function Tender({ icon: Icon, name, note, disabled, onPress }: TenderButtonProps) {
  return (
    <Button
      variant="outline"
      disabled={disabled}
      onClick={onPress}
      className={`h-auto min-h-18 justify-start gap-3 whitespace-normal px-4 py-2 text-left text-lg disabled:opacity-100 [&_svg]:size-6 ${COLUMNS}`}
    >
      <Icon aria-hidden strokeWidth={1.75} className={FADED} />
      <span className="grid min-w-0">
        <span className={FADED}>{name}</span>
        {note && <span className="font-normal text-muted-foreground text-sm">{note}</span>}
      </span>
    </Button>
  )
}

function moveWithArrows(event: KeyboardEvent<HTMLDivElement>): void {
  const step = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 }[event.key]
  if (!step) return
  event.preventDefault()
  const buttons = [...event.currentTarget.querySelectorAll<HTMLButtonElement>('button:enabled')]
  const at = buttons.indexOf(document.activeElement as HTMLButtonElement)
  buttons.at((at + step) % buttons.length)?.focus()
}
