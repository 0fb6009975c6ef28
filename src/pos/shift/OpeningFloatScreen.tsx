/*
 * Asks for the trading day and a count of the drawer, and opens a shift with the counted total as
 * its float. The count is held here, changed by the money counter and added up anew on each
 * render. Starting checks the day and the staff member, calls openShift and passes its answer to
 * the caller. That answer counts, not what was entered: a resumed shift can bring a float of its
 * own.
 */
import { ArrowLeft, LoaderCircle } from 'lucide-react'
import { useRef, useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { lastStaffId } from '@/device/lastStaff'
import { failureText } from '@/shared/failures/failures'
import { money } from '@/shared/officeText'
import { isFutureTradingDay, type TradingDate } from '@/shared/tradingDay'
import { newCashSessionId } from '@/terminal/sessions/offlineCashSessions'
import { Button } from '@/ui/Button'
import { LargeAmount } from '@/ui/figures/LargeAmount'
import { notify } from '@/ui/layers/toast'
import { MoneyCounter } from './MoneyCounter'
import { type CashCount, countedTotal, type OpenedShift, openShift } from './openShift'
import { TradingDayChoice } from './TradingDayChoice'
import { useTradingDay } from './useTradingDay'

interface OpeningFloatProps {
  branchId: string
  userId?: string | null
  terminalId?: string | null
  businessName: string
  onSessionCreated: (sessionId: string, openingBalance: number, tradingDate?: TradingDate) => void
  /**
   * Without it there is no back button, and a start without a staff member ends with the message
   * alone.
   */
  onBack?: () => void
}

/**
 * Keyed by each outcome that openShift can report, so a new outcome does not compile until it has
 * a message. The resumed one names no amount, because the float of that shift may differ from the
 * count.
 */
const DONE: Record<OpenedShift['how'], (float: string) => string> = {
  opened: (float) => `Shift opened with ${float} float`,
  resumed: () => 'Existing shift resumed successfully',
  offline: (float) => `Offline shift opened with ${float} — will sync when online`,
  unreachable: (float) => `Shift opened locally (${float}) — will sync when reachable`,
  refused: (float) => `Shift opened locally (${float}) — will sync when online`,
}

/** No till sells before somebody has counted what lies in its drawer. */
export function OpeningFloatScreen({
  branchId,
  userId,
  terminalId,
  businessName,
  onSessionCreated,
  onBack,
}: OpeningFloatProps) {
  const { user } = useAuth()
  // Made once for as long as the screen stands. A second try after a failure therefore names the
  // same session, and does not ask for another one.
  const [clientSessionId] = useState(newCashSessionId)
  // An empty count does not block the start button: a shift may begin with a float of nothing.
  const [count, setCount] = useState<CashCount>({})
  const { tradingDate, choose, isClosed } = useTradingDay(branchId, terminalId)
  const [isOpening, setIsOpening] = useState(false)
  // Two taps can come before the screen has been drawn again.
  const hasBegun = useRef(false)
  const float = countedTotal(count)
  const total = money(float)

  // The checks come before the start is marked as begun, so that after a refusal the cashier can
  // correct the day and press again.
  async function start() {
    if (hasBegun.current) return
    if (isFutureTradingDay(tradingDate)) return notify.error('Trading day cannot be in the future')
    // The first id that is not empty wins: the one given to the screen, then the signed-in user,
    // then the last staff member of this branch.
    const staffId = userId || user?.id || lastStaffId(branchId)
    if (!staffId) {
      notify.error('Staff PIN required before opening the till')
      onBack?.()
      return
    }
    // Set before the first await. A ref changes at once, while the disabled button only comes with
    // the next render.
    hasBegun.current = true
    setIsOpening(true)
    try {
      const shift = { clientSessionId, branchId, terminalId, userId: staffId, float, tradingDate }
      // The day is taken from the answer too, under another name, as tradingDate is already the
      // chosen one.
      const { how, sessionId, openingBalance, tradingDate: day } = await openShift(shift)
      notify.success(DONE[how](total))
      onSessionCreated(sessionId, openingBalance, day)
    } catch (error) {
      console.error('[POSOpeningFloat]', error)
      notify.error(failureText(error, 'Failed to open shift. Please try again.'))
      // Given free only after a failure. After a success it stays set, so a late tap cannot open a
      // shift again while the caller changes the screen.
      hasBegun.current = false
    } finally {
      setIsOpening(false)
    }
  }

  return (
    <main className="grid min-h-dvh grid-cols-[minmax(0,72rem)] place-content-center gap-3 bg-card px-4 pt-[max(1rem,var(--messages))] pb-2 low:gap-2">
      <header className="flex items-center gap-3">
        {onBack && (
          <Button variant="outline" size="icon" aria-label="Back" disabled={isOpening} onClick={onBack}>
            <ArrowLeft />
          </Button>
        )}
        <div className="min-w-0">
          <h1 className="truncate font-semibold text-2xl">{businessName}</h1>
          <p className="text-muted-foreground text-sm">
            Opening Cash-Up — count the notes and coins physically in the drawer
          </p>
        </div>
      </header>
      <TradingDayChoice value={tradingDate} onChange={choose} isClosed={isClosed} disabled={isOpening} />
      <MoneyCounter count={count} onChange={setCount} disabled={isOpening}>
        <div className="flex items-end justify-between gap-4">
          <div className="max-w-40">
            <h2 className="font-medium">Counted total</h2>
            <p className="text-balance text-muted-foreground text-xs">
              This becomes today's locked opening float.
            </p>
          </div>
          <output className="contents">
            <LargeAmount className="text-5xl leading-12 tracking-tight">{money(float)}</LargeAmount>
          </output>
        </div>
        <Button className="h-18 text-xl" disabled={isOpening || !tradingDate || isClosed} onClick={start}>
          {isOpening && <LoaderCircle aria-hidden className="animate-spin" />}
          {isOpening ? 'Opening Shift...' : `Start Shift with ${total}`}
        </Button>
        <p className="text-balance text-center text-muted-foreground text-xs">
          Once the shift opens, this float is locked for the trading day and used at day-end.
        </p>
      </MoneyCounter>
    </main>
  )
}
