/*
 * Sends the guest's order for a voucher, then shows its code, a QR image and the totals until the
 * screen closes. The order goes out on mount and ends either in a voucher or in a failure, from
 * which the guest goes back to the menu or, if nothing is off the menu, may try again. With a
 * voucher, the inner Voucher takes over and builds one data object that feeds the slip, the QR
 * image and the text on the screen, so that these agree. How the last print went decides how long
 * the screen stays, and onHold tells the parent when it may end this screen itself.
 */
import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { queryClient } from '@/core/routes/queryClient'
import { backendNow } from '@/device/backendClock'
import type { ReceiptPrinter } from '@/printing/receiptPrinter'
import { goodsAmount, saleTotals } from '@/sale/cart/totals'
import { clockTime } from '@/shared/clockTime'
import { failureText, isNoReply } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import {
  calledName,
  isOffTheMenu,
  type KioskGuest,
  type KioskLine,
  type KioskVoucher,
  type voucherDesk,
} from './kioskOrder'
import { OrderLines } from './OrderLines'
import { OrderTotals } from './OrderTotals'
import { printKioskVoucher, type VoucherToPay, voucherContent } from './voucherSlip'

/** Who has the voucher in his hand is gone before that. */
const CLOSES_AFTER_PRINT_S = 30
/** Who has none writes the code down, or takes a picture of it. */
const CLOSES_AFTER_S = 120

interface KioskCounterVoucherProps {
  branchId: string
  branchName: string
  terminalCode: string
  guest: KioskGuest
  lines: readonly KioskLine[]
  vatRate: number
  /** Without one the code stays on the screen. */
  printer: ReceiptPrinter | undefined
  order: ReturnType<typeof voucherDesk>
  /** True while nothing may end this screen but itself. */
  onHold: (isHeld: boolean) => void
  onBack: () => void
  onClose: () => void
}

/** Puts the order on the tills' list, and gives the guest what he pays it with: a code. */
export function KioskCounterVoucher(props: KioskCounterVoucherProps) {
  const { branchId, guest, lines, order, onHold, onBack, onClose } = props
  // Once this is set it is not cleared here, so the voucher stays up until the parent takes the
  // screen away.
  const [voucher, setVoucher] = useState<KioskVoucher | null>(null)
  const [failure, setFailure] = useState<unknown>(null)

  // A new order function, guest or lines array makes a new `ask`, and the effect below then sends
  // the order again. The parent has to hand in the same references from render to render.
  const ask = useCallback(async () => {
    // On a retry this brings the waiting text back and, through isFailed, takes the hold again.
    setFailure(null)
    try {
      setVoucher(await order(branchId, guest, lines))
    } catch (error) {
      // Goods off the menu mean that the cached list is stale. This marks the queries whose key
      // starts with 'pos-products' for a refetch, so that the menu can catch up before he chooses
      // again. It is not awaited, so the failure text does not wait for it.
      if (isOffTheMenu(error)) void queryClient.invalidateQueries({ queryKey: ['pos-products'] })
      console.warn('[kiosk] no voucher:', error)
      setFailure(error)
    }
  }, [order, branchId, guest, lines])
  // With void the effect returns undefined. React would otherwise take the promise for a cleanup
  // function. Nothing is left unhandled, as `ask` catches what `order` throws.
  useEffect(() => void ask(), [ask])

  // Compared with null and not by truthiness, as anything can be thrown: an undefined or an empty
  // string still counts as a failure.
  const isFailed = failure !== null
  useEffect(() => {
    // Held while the order is on its way and while the code is shown, and let go on a failure, so
    // that an abandoned error page can time out.
    onHold(!isFailed)
    // Runs on unmount too, or the parent would stay held after this screen has gone.
    return () => onHold(false)
  }, [isFailed, onHold])

  // All props go along, as Voucher compares the lines the guest chose with those on the voucher.
  if (voucher) return <Voucher {...props} voucher={voucher} onClose={onClose} />
  return (
    <main className="mx-auto flex h-full max-w-2xl flex-col items-center justify-center gap-8 p-8 text-center">
      {isFailed ? (
        <>
          <div className="grid gap-3">
            <h1 className="text-balance font-semibold text-4xl">Your order is not at the till yet</h1>
            <p className="text-balance text-muted-foreground text-xl">
              {isNoReply(failure)
                ? 'The till does not answer. Nothing is lost: try again in a moment, or order at the counter.'
                : `Could not create voucher: ${isOffTheMenu(failure) ? failureText(failure) : 'Please order at the counter.'}`}
            </p>
          </div>
          {isOffTheMenu(failure) ? (
            <Button className="h-20 w-full max-w-sm text-xl" onClick={onBack}>
              Back to Menu
            </Button>
          ) : (
            <div className="grid w-full grid-cols-2 gap-3">
              <Button variant="outline" className="h-20 text-xl" onClick={onBack}>
                Back to Menu
              </Button>
              <Button className="h-20 text-xl" onClick={() => void ask()}>
                Try Again
              </Button>
            </div>
          )}
        </>
      ) : (
        <h1 className="animate-pulse font-semibold text-4xl motion-reduce:animate-none">
          Creating your voucher…
        </h1>
      )}
    </main>
  )
}

function Voucher(props: KioskCounterVoucherProps & { voucher: KioskVoucher }) {
  const { voucher, branchId, branchName, terminalCode, guest, vatRate, printer, onClose } = props
  // Read once, on the first render. A fresh time on each render would rebuild `data`, and with it
  // the print callback.
  const [madeAt] = useState(backendNow)
  const data = useMemo((): VoucherToPay => {
    // By what the till will bill, should a price have changed a moment ago.
    const totals = saleTotals(voucher.lines, { tipAmount: 0, loyaltyDiscount: 0, discountAmount: 0 }, vatRate)
    // Anything but 'dinein' is printed and shown as TAKE-AWAY.
    const type = guest.orderType === 'dinein' ? 'DINE-IN' : 'TAKE-AWAY'
    return {
      voucher,
      branchId,
      branchName,
      terminalCode,
      customerName: calledName(guest),
      type,
      totals,
      madeAt,
    }
  }, [voucher, branchId, branchName, terminalCode, guest, vatRate, madeAt])
  // Without a printer isPrinted stays false, so the screen asks the guest to show the code and
  // keeps the longer time.
  const { isPrinted, print } = usePrinting(printer, data)
  const closesAfter = isPrinted ? CLOSES_AFTER_PRINT_S : CLOSES_AFTER_S
  // A change of closesAfter drops the running timer and starts a full new one: a slip that is done
  // after 5 seconds closes the screen at 35, not at 30. A second good print changes nothing here,
  // and the first count goes on. onClose must be steady too, or each new one would start the time
  // over.
  useEffect(() => {
    const timer = setTimeout(onClose, closesAfter * 1000)
    return () => clearTimeout(timer)
  }, [closesAfter, onClose])

  return (
    <div className="flex h-full flex-col">
      <main className="grid min-h-0 flex-1 grid-cols-2 grid-rows-1 portrait:grid-cols-1 portrait:grid-rows-[auto_1fr]">
        <section className="flex flex-col items-center justify-center gap-5 bg-background p-6 text-center low:gap-2 low:p-3">
          <div className="grid gap-1">
            <h1 className="font-semibold text-4xl">PAY AT COUNTER</h1>
            <p className="text-lg text-muted-foreground">Order goes to kitchen only after payment</p>
          </div>
          <VoucherQr data={data} />
          <p className="grid gap-1">
            <span className="text-muted-foreground">Voucher:</span>
            <span className="font-mono font-semibold text-5xl tracking-[0.18em] [margin-right:-0.18em]">
              {voucher.code}
            </span>
          </p>
          <p className="max-w-md text-balance text-lg">
            {isPrinted
              ? 'Take your voucher to the cashier.'
              : 'Show this code to the cashier. A picture of it on your phone will do.'}
          </p>
          <Countdown until={voucher.expiresAt} />
        </section>
        <section className="flex min-h-0 flex-col gap-4 p-6 low:gap-2 low:p-4">
          <div>
            <h2 className="font-semibold text-xl">{branchName.toUpperCase()}</h2>
            <p className="text-muted-foreground">
              Self-Service Kiosk Voucher · {terminalCode} · {clockTime(madeAt)}
            </p>
          </div>
          <dl className="grid grid-cols-[auto_1fr] gap-x-4 text-lg">
            <dt className="text-muted-foreground">Customer:</dt>
            <dd className="font-semibold">{data.customerName}</dd>
            <dt className="text-muted-foreground">Type:</dt>
            <dd className="font-semibold">{data.type}</dd>
          </dl>
          <OrderLines lines={voucher.lines} className="border-t" />
          {data.totals.total !== goodsAmount(props.lines) && (
            <Alert variant="warning" title="A price has changed since you chose" />
          )}
          <OrderTotals totals={data.totals} name="TOTAL DUE" />
        </section>
      </main>
      <footer className="flex shrink-0 items-center gap-3 border-t p-3">
        <p className="flex-1 pl-3 text-muted-foreground">
          This screen will close automatically in{' '}
          {closesAfter === CLOSES_AFTER_S ? '2 minutes' : `${closesAfter} seconds`}
        </p>
        {printer && (
          <Button variant="outline" className="h-18 px-8 text-xl" onClick={print}>
            Print Again
          </Button>
        )}
        <Button className="h-18 w-80 text-xl" onClick={onClose}>
          Done
        </Button>
      </footer>
    </div>
  )
}

/** "14:05", and "0:00" from the end on. */
function timeLeft(until: string): string {
  // Counted by the backend's clock, so a wrong clock on the device does not shift the end. Part
  // seconds are cut off and a time already past becomes 0. `until` must be a text that Date.parse
  // can read, as NaN passes through Math.max.
  const seconds = Math.max(0, Math.floor((Date.parse(until) - backendNow().getTime()) / 1000))
  // 845 seconds give 14 and 5, shown as "14:05". Hours are not split off: 3700 seconds read
  // "61:40".
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/**
 * A component of its own, so that the tick renders this one line and not the whole voucher. It
 * only shows the time: at 0:00 nothing is closed from here.
 */
function Countdown({ until }: { until: string }) {
  const [left, setLeft] = useState(() => timeLeft(until))
  useEffect(() => {
    // Worked out from the clock on each tick and not counted down by one, so late or skipped ticks
    // do not add up to a wrong time.
    const timer = setInterval(() => setLeft(timeLeft(until)), 1000)
    return () => clearInterval(timer)
  }, [until])
  return <p className="text-muted-foreground tabular-nums">Voucher expires in {left}</p>
}

/** Prints it once by itself. */
function usePrinting(printer: ReceiptPrinter | undefined, data: VoucherToPay) {
  // Tells how the last try went, not whether a slip was ever printed: a failed reprint sets it
  // back to false, and text and closing time follow.
  const [isPrinted, setPrinted] = useState(false)
  // A ref, as it has to hold at once and needs no render. It stays true when `print` is made anew
  // for other data, so no second slip comes out unasked.
  const wasAsked = useRef(false)
  const print = useCallback(async () => {
    if (!printer) return
    try {
      // Awaited before isPrinted is set, so the short closing time starts only when the print call
      // has finished.
      await printKioskVoucher(printer, data)
      setPrinted(true)
    } catch (error) {
      console.warn('[kiosk] voucher not printed:', error)
      setPrinted(false)
      notify('The voucher was not printed', { description: 'Show the code on the screen to the cashier.' })
    }
  }, [printer, data])
  useEffect(() => {
    if (wasAsked.current) return
    // Set even if there is no printer yet. One that turns up later prints only when the guest
    // presses the button.
    wasAsked.current = true
    void print()
  }, [print])
  return { isPrinted, print }
}

/**
 * The width of the generated image in pixels, border included. CSS then scales it to the box.
 */
const QR_PIXELS = 260

function VoucherQr({ data }: { data: VoucherToPay }) {
  const content = voucherContent(data)
  // Until the image is there, or if it can't be drawn, the white box keeps its size and the code
  // below it can still be read. With gcTime 0 the image leaves the cache once no voucher shows it.
  const { data: image } = useQuery({
    queryKey: ['kiosk-voucher-qr', content],
    queryFn: async () => {
      // Loaded on demand, so nothing waits for this import before there is a code to draw.
      const { toDataURL } = await import('qrcode')
      return toDataURL(content, { margin: 1, width: QR_PIXELS })
    },
    gcTime: 0,
  })
  return (
    <span className="grid size-52 place-items-center rounded-lg bg-white p-2 low:size-[min(10rem,27vh)]">
      {image && <img src={image} alt="Voucher QR code" className="size-full" />}
    </span>
  )
}
