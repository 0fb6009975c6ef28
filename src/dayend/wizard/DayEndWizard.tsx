/*
 * Takes a branch's trading day through six steps to its closure. Wizard joins a draft of the
 * entries with the state read for the draft's day, and picks one screen from them: the closed day,
 * a closure that waits on the device, a loading or error screen, or the steps. Steps shows the
 * step that the draft names, works out the totals from state and draft, and sends changes back
 * through `change`. Closing runs through useCloseDay, whose refusal and closed id come back to
 * choose what is shown.
 */
import { Calculator, CalendarDays, Coins, FileText, Lock, Users } from 'lucide-react'
import { useState } from 'react'
import { useOnline } from '@/core/connectivity/useOnline'
import { ServerFunctionError } from '@/core/serverFunctions'
import { money } from '@/shared/officeText'
import { sastTimeString, type TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { Progress } from '@/ui/figures/Progress'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import type { DayEndState } from '../closeDay'
import { CashUpStep } from './CashUpStep'
import { ClockOutStep } from './ClockOutStep'
import { CloseDayStep } from './CloseDayStep'
import { ClosedDay } from './ClosedDay'
import { CountMoneyStep } from './CountMoneyStep'
import { DailyReport, DailyReportStep, REPORT_ID } from './DailyReportStep'
import { DayEndWaits } from './DayEndWaits'
import { useDayEndDraft } from './dayEndDraft'
import { dayTotals, isCountedHere, outstandingOf } from './dayEndFigures'
import { longDay } from './dayNames'
import { FinalQuestion } from './FinalQuestion'
import { OutstandingItems } from './OutstandingItems'
import { ReportButtons } from './ReportButtons'
import { ReprintDialog } from './ReprintDialog'
import { StepStrip } from './StepStrip'
import { openTills, TillsOfDay } from './TillsOfDay'
import { TradingDateStep } from './TradingDateStep'
import { useCloseDay } from './useCloseDay'
import { useDayEndState } from './useDayEndState'
import { useWaitingDayEnd } from './useWaitingDayEnd'

/**
 * The branch and the trading date identify a day end; the other values accompany it and don't
 * start a new one when they change.
 */
export interface DayEndWizardProps {
  branchId: string
  tenantId: string | null
  /** Who closes the day. At a till it is whoever has signed in there last. */
  staffId?: string | null
  /** Without one it is the day that the branch is trading on. */
  tradingDate?: TradingDate | null
  /** Missed days that a manager has allowed to be closed together with it. */
  coveredDates?: TradingDate[] | null
  /** Leaves before the day is closed. Only a dialog has it, and names the wizard in its title. */
  onExit?: () => void
  /** Leaves once the day is closed, or its end waits on this device. */
  onClosed?: () => void
}

/**
 * The position in this list is the step number, counted from 0. The draft, the texts of doneText
 * and the plain numbers compared in Steps rely on this order, so moving an entry means changing
 * those too.
 */
const STEPS = [
  'Trading Date',
  'Count Money',
  'Cash Up',
  'Daily Report',
  'Clock Out Staff',
  'Close Day',
] as const
/**
 * Matched to STEPS by position, one icon for each title.
 */
const ICONS = [CalendarDays, Coins, Calculator, FileText, Users, Lock]
/** One message, however fast somebody goes through the steps. */
const MESSAGE = 'day-end-step'
/**
 * As the titles are literal types, a title renamed in the list alone fails the type check here
 * instead of quietly giving -1. The two lookups give 3 and 5.
 */
const REPORT = STEPS.indexOf('Daily Report')
const CLOSE = STEPS.indexOf('Close Day')

/** Leads through the end of a branch's day, at a till and in the back office. */
export default function DayEndWizard(props: DayEndWizardProps) {
  // A changed key makes React mount a fresh Wizard, so that its local state starts over. A change
  // of any other prop keeps the one that is there.
  const { branchId, tradingDate } = props
  return (
    <div className="flex min-h-full grow flex-col gap-3 max-sm:pb-24">
      {/* Another place or another day is another day end. */}
      <Wizard key={`${branchId} ${tradingDate}`} {...props} />
    </div>
  )
}

function Wizard({ branchId, tenantId, staffId, tradingDate = null, ...props }: DayEndWizardProps) {
  const { coveredDates = null, onExit, onClosed } = props
  const { draft, change, begin } = useDayEndDraft(branchId, tradingDate)
  const [isReprinting, setIsReprinting] = useState(false)
  // The date comes from the draft and not from the prop, so a day picked in the first step is the
  // one that gets read.
  const day = { branchId, tradingDate: draft.tradingDate, coveredDates }
  const { state, error, isOnDevice, readAt, refresh } = useDayEndState(day)
  // The date of the state goes first. Until one has been read, the draft's date is used, so a
  // waiting closure can be found without any state.
  const waiting = useWaitingDayEnd(branchId, state?.tradingDate ?? draft.tradingDate)
  const online = useOnline()
  // Here `onClosed` is the draft's `begin`. The prop of the same name goes to the two end screens
  // as `onDone` instead, so the caller's exit waits until somebody leaves those.
  const closing = useCloseDay({ branchId, tenantId, staffId, coveredDates, refresh, onClosed: begin })

  async function redo() {
    const agreed = await confirm({
      title: 'Redo Cash-up?',
      consequence:
        'This will reset all steps and let you redo the entire day-end process. Your previous entries will be cleared.',
      action: 'Reset & Redo',
    })
    if (!agreed) return
    // Hands on the draft's own date, so that starting over isn't also a change of day.
    begin(draft.tradingDate)
    notify.info('Cash-up reset — you can redo the process', { id: MESSAGE })
  }

  // The first match wins, so the order counts: a closed day goes before a waiting closure, and
  // that before loading and errors. A failed read with an earlier state still at hand reaches the
  // steps, with the failure passed on as an obstacle.
  function content() {
    if (state?.closed) {
      // Where the answer was lost, it is known by the id under which it was sent.
      const isOwn = closing.closedId === state.closed.id || draft.id === state.closed.client_closure_id
      // The day is closed although this device's attempt was refused, which ClosedDay has to tell
      // apart from an attempt that went through.
      const isTooLate = closing.refusal !== null
      return <ClosedDay {...{ branchId, state, isOwn, isTooLate }} onChoose={begin} onDone={onClosed} />
    }
    // Replaces the steps, so the day isn't offered for counting again while its closure is still
    // queued.
    if (waiting) return <DayEndWaits waiting={waiting} onDone={onClosed} />
    if (!state) {
      return error ? (
        <DayUnread error={error} online={online} onRetry={refresh} />
      ) : (
        <Skeleton className="h-80" />
      )
    }
    // Figures held on the device count as offline even when there is a connection.
    const isOffline = isOnDevice || !online
    // Being offline outranks a failed read: where both apply, the obstacle is the connection text
    // and not the age of the figures.
    const obstacle = isOffline ? OFFLINE : error ? staleText(readAt) : null
    return (
      <Steps
        {...{ branchId, tenantId, state, draft, change, closing, isOffline, obstacle, refresh, coveredDates }}
      />
    )
  }

  // A closed day is named by its closure, whose date goes before that of the state. Without a
  // state there is no date, and the title in a dialog falls back to a general one.
  const date = state && `Trading Date: ${longDay(state.closed?.trading_date ?? state.tradingDate)}`
  // Controls the step counter, the Redo button and the progress bar, which make sense just while
  // the steps themselves are on the screen.
  const isUnderWay = state && !state.closed && !waiting
  return (
    <>
      <PageHeader
        title={onExit ? (date ?? 'Trading day') : 'Day-End Close'}
        subtitle={!onExit && date}
        state={
          isUnderWay && (
            <State tone={draft.done === STEPS.length ? 'success' : undefined}>
              {`${draft.done}/${STEPS.length}`}
            </State>
          )
        }
        actions={
          <>
            {!isKeptOut(error) && (
              <Button variant="outline" onClick={() => setIsReprinting(true)}>
                <span>
                  Previous<span className="max-sm:hidden"> Cash-ups</span>
                </span>
              </Button>
            )}
            {isUnderWay && draft.done > 0 && (
              <Button variant="outline" onClick={redo}>
                Redo
              </Button>
            )}
            {state && !waiting && <ReportButtons id={REPORT_ID} title="Day-End Report" />}
            {onExit && (
              <Button variant="outline" onClick={onExit}>
                Exit
              </Button>
            )}
          </>
        }
      />
      {isUnderWay && <Progress label="Steps done" value={draft.done} max={STEPS.length} />}
      {content()}
      <ReprintDialog branchId={branchId} open={isReprinting} onClose={() => setIsReprinting(false)} />
    </>
  )
}

/**
 * Used twice: as the obstacle handed to the closing step, and as the message when no state could
 * be read without a connection.
 */
const OFFLINE =
  'Branch day-end requires an internet connection. Cash-up and terminal shift close are still available offline.'

const staleText = (readAt: number) =>
  `These figures are of ${sastTimeString(readAt)}: they could not be read again.`

/** Staff close the day at their till. In the back office it takes a manager of the branch. */
const isKeptOut = (error: unknown): error is ServerFunctionError =>
  error instanceof ServerFunctionError && error.reply.code === 'OTHER_BRANCH'

/**
 * The refusal for another branch is tested first and gets no retry button, unlike the other two
 * cases. With a connection the error itself is shown; without one, the general offline text.
 */
function DayUnread({ error, online, onRetry }: { error: unknown; online: boolean; onRetry: () => unknown }) {
  if (isKeptOut(error)) return <Alert title="The day can't be closed here">{error.message}</Alert>
  if (online) return <LoadError what="The day" error={error} onRetry={onRetry} />
  return (
    <Alert
      variant="warning"
      title="Branch day-end unavailable offline"
      actions={
        <Button variant="outline" size="sm" onClick={onRetry}>
          Try again
        </Button>
      }
    >
      {OFFLINE}
    </Alert>
  )
}

/** The report says nothing: it was only read. */
function doneText(step: number, variance: number, clocksOut: boolean): string | undefined {
  // Indexed by the step just finished. A variance below 1 in either direction counts as balanced:
  // 0.99 and -0.99 do, while 1 and -1 are shown as amounts. Index 3 gives undefined, and so no
  // message.
  return [
    'Trading date confirmed',
    Math.abs(variance) < 1 ? 'Cash balanced' : `Variance: ${money(variance)}`,
    'Cash-up confirmed',
    undefined,
    clocksOut ? 'All staff clocked out' : 'Staff clock-out skipped',
  ][step]
}

/**
 * The types of the draft, its setter and the closing are taken from their hooks, so a change there
 * shows up here in the type check.
 */
interface StepsProps extends Pick<DayEndWizardProps, 'branchId' | 'tenantId' | 'coveredDates'> {
  state: DayEndState
  draft: ReturnType<typeof useDayEndDraft>['draft']
  change: ReturnType<typeof useDayEndDraft>['change']
  closing: ReturnType<typeof useCloseDay>
  isOffline: boolean
  /**
   * Null while there is a connection and the last reading succeeded.
   */
  obstacle: string | null
  refresh: () => unknown
}

/**
 * The totals are worked out on each render from state and draft, so a new count or a refreshed
 * state shows in the steps and in the printable report alike.
 */
function Steps({ branchId, tenantId, coveredDates, state, draft, change, ...props }: StepsProps) {
  const { closing, isOffline, obstacle, refresh } = props
  const { step, done } = draft
  const [isAsking, setIsAsking] = useState(false)
  const totals = dayTotals(state, draft)
  // A day before the running one is past. It is closed without the final question, and the
  // clock-out step is told so.
  const isRunning = state.tradingDate >= state.runningDay
  // Anything but null disables the fieldset around steps 1 to 5. The date step stands outside it
  // and gets `isBlocked` instead.
  const outstanding = outstandingOf(state)

  // Lowers the open step and leaves `done` as it is, so looking back loses no progress.
  const onBack = () => change({ step: step - 1 })
  const onDone = () => {
    const text = doneText(step, totals.variance, draft.clockOutStaff)
    if (text) notify.success(text, { id: MESSAGE })
    // `done` can't fall here: finishing step 1 again with 4 done keeps 4 and opens step 2, while
    // finishing step 4 makes it 5. Writing the date ties the draft to the day these figures belong
    // to, even if nobody picked it by hand.
    change({ tradingDate: state.tradingDate, done: Math.max(done, step + 1), step: step + 1 })
  }
  const close = (closesBranch: boolean) => void closing.close({ state, draft, closesBranch })
  // `done` is a count and `step` an index: with 3 done, steps 0, 1 and 2 are finished and step 3
  // is not.
  const common = { state, totals, isDone: done > step, onBack }

  return (
    <>
      {outstanding && <OutstandingItems items={outstanding} />}
      <StepStrip
        titles={STEPS}
        icons={ICONS}
        current={step}
        done={done}
        onOpen={(opened) => change({ step: opened })}
      />
      {closing.refusal && step === CLOSE && (
        <Alert variant="warning" title={closing.refusal.title}>
          {closing.refusal.text}
        </Alert>
      )}
      {coveredDates?.length && (step === 0 || step === CLOSE) ? (
        <Alert title="Missed days are closed together with this one">
          {coveredDates.map((date) => longDay(date)).join('; ')}
        </Alert>
      ) : null}
      {step === 0 && (
        <TradingDateStep
          branchId={branchId}
          state={state}
          isDone={done > 0}
          isBlocked={outstanding !== null}
          onChange={(tradingDate) => change({ tradingDate })}
          onDone={onDone}
        />
      )}
      <fieldset className="contents" disabled={outstanding !== null}>
        {step === 1 && (
          <>
            {!isOffline && openTills(state).length > 0 && (
              <TillsOfDay branchId={branchId} tenantId={tenantId} state={state} onChanged={refresh} />
            )}
            <CountMoneyStep
              {...common}
              {...{ branchId, tenantId, draft, onDone }}
              onChange={change}
              onCorrected={refresh}
            />
          </>
        )}
        {step === 2 && (
          <CashUpStep
            {...common}
            isAccepted={!isCountedHere(state, draft)}
            isCorrected={draft.cardTotal !== null}
            onCardTotal={(cardTotal) => change({ cardTotal })}
            onDone={onDone}
          />
        )}
        {step === REPORT && <DailyReportStep {...common} isOffline={isOffline} onDone={onDone} />}
        {step === 4 && (
          <ClockOutStep
            isPast={!isRunning}
            isDone={done > step}
            value={draft.clockOutStaff}
            onChange={(clockOutStaff) => change({ clockOutStaff })}
            onBack={onBack}
            onDone={onDone}
          />
        )}
        {step === CLOSE && (
          <CloseDayStep
            {...common}
            branchId={branchId}
            tenantId={tenantId}
            isOffline={isOffline}
            obstacle={obstacle}
            isClosing={closing.isClosing}
            onRefresh={refresh}
            onClose={() => (isRunning ? setIsAsking(true) : close(false))}
          />
        )}
      </fieldset>
      {/* It can be printed from each step. */}
      {step !== REPORT && (
        <div hidden>
          <DailyReport {...{ state, totals, isOffline }} />
        </div>
      )}
      <FinalQuestion
        open={isAsking}
        tradingDate={state.tradingDate}
        onAnswer={(closesBranch) => {
          setIsAsking(false)
          // Compared with null because false is an answer too: it closes the day and leaves the
          // branch open for sales.
          if (closesBranch !== null) close(closesBranch)
        }}
      />
    </>
  )
}
