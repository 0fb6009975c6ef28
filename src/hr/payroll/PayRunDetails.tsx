/*
 * Lays out one pay run inside a dialog: its heading and period, then what needs attention and the
 * payslips or an empty state, then the buttons for the next step. What is offered follows from
 * stepsOf, which looks only at the status and the journal id. Every step goes out through the
 * steps object handed in, and the bank file through onBankFile, so nothing is kept here and the
 * view changes when another run is passed in.
 */
import { Ellipsis } from 'lucide-react'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Menu, MenuContent, MenuTrigger } from '@/ui/layers/Menu'
import { MenuItems } from '@/ui/layers/menuActions'
import { Alert } from '@/ui/page/Alert'
import { EmptyState } from '@/ui/page/EmptyState'
import { PayslipList } from '../payslips/PayslipList'
import { PeopleNotes } from './PeopleNotes'
import { isLate, type PayRun, remarksOf, statusText, stepsOf } from './payRuns'
import { taxYearOf, taxYearText } from './taxYear'
import type { PayRunSteps } from './usePayRunSteps'

interface PayRunDetailsProps {
  run: PayRun
  /**
   * Comes from the list, which uses the same object for its row menus, so both places get one
   * answer on whether a run is busy.
   */
  steps: PayRunSteps
  /**
   * The list passes a state setter here, which opens the bank file dialog for this run.
   */
  onBankFile: (run: PayRun) => void
}

/** One run: what to look at, the payslips, and what comes next. */
export function PayRunDetails({ run, steps, onBankFile }: PayRunDetailsProps) {
  // A processed run without a journal has payslips and may be processed again, posted or
  // cancelled. Once gl_journal_id is set, process and post turn false while cancel stays true.
  const { isNew, hasPayslips, process, post, cancel } = stepsOf(run)
  const isBusy = steps.isBusy(run)
  const { period } = run
  const remarks = remarksOf(run)
  // A condition that fails leaves false in the array, so it is filtered before its length is asked
  // for. A draft keeps only the cancel entry, since Process has a button of its own in the footer.
  const rest = [
    process && !isNew && { label: 'Process Again', onSelect: () => steps.process(run) },
    cancel && { label: 'Cancel Run…', destructive: true, onSelect: () => steps.cancel(run) },
  ].filter((action) => !!action)
  // The footer hangs on cancel, which is false only for a cancelled run: that one shows neither
  // buttons nor remarks, just the notice that it is cancelled.
  return (
    <>
      <DialogHeader>
        <div className="flex flex-wrap items-baseline gap-x-3">
          <DialogTitle>Payslips {run.run_number}</DialogTitle>
          <State needs={isLate(run) ? 'now' : undefined}>{statusText(run)}</State>
        </div>
        <DialogDescription>
          {run.description}
          {period && (
            <span className="block">
              {day(period.period_start)} – {day(period.period_end)}, paid on {day(period.pay_date)}, by the
              tax tables of {taxYearText(taxYearOf(period.period_end))}
            </span>
          )}
        </DialogDescription>
      </DialogHeader>
      <DialogBody className="grid content-start gap-4">
        {remarks.length > 0 && run.status !== 'cancelled' && (
          <Alert variant="warning" title="To look at">
            <PeopleNotes notes={remarks} />
          </Alert>
        )}
        {hasPayslips && <PayslipList payRunId={run.id} />}
        {isNew && (
          <EmptyState
            title="No payslips yet — process the pay run first."
            description="It works out what everybody earns from salaries, hours, leave and recurring items. Until it is paid, it can be processed again."
          />
        )}
        {run.status === 'cancelled' && (
          <EmptyState title="This run is cancelled" description="Its payslips count nowhere." />
        )}
      </DialogBody>
      {cancel && (
        <DialogFooter className="flex-row justify-end">
          {rest.length > 0 && (
            <Menu>
              <MenuTrigger asChild>
                <Button variant="outline" size="icon" aria-label="More" disabled={isBusy}>
                  <Ellipsis />
                </Button>
              </MenuTrigger>
              <MenuContent align="start">
                <MenuItems actions={rest} />
              </MenuContent>
            </Menu>
          )}
          {isNew && (
            <Button disabled={isBusy} onClick={() => steps.process(run)}>
              {steps.isProcessing(run) ? 'Processing...' : 'Process'}
            </Button>
          )}
          {hasPayslips && (
            <>
              <Button variant="outline" disabled={isBusy || !post} onClick={() => steps.post(run)}>
                {post ? 'Post to GL' : 'Posted'}
              </Button>
              <Button
                variant={run.bank_file_at ? 'outline' : 'default'}
                disabled={isBusy}
                onClick={() => onBankFile(run)}
              >
                EFT
              </Button>
            </>
          )}
        </DialogFooter>
      )}
    </>
  )
}
