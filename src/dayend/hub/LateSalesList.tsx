/*
 * Lists the sales of a branch that wait for a manager's decision, one row per till and trading
 * day, and saves what the manager decides. A row asks for an answer through onAsk; the list adds
 * the branch and keeps this question as its only state besides the query. While there is a
 * question the dialog is open, and there the notes are typed and the answer is sent to
 * settleLateSales. After a save the queries are refreshed and the question is cleared, which
 * closes the dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { LoaderCircle, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { counted } from '@/shared/counted'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/fields/Field'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { DidYouKnowTip } from '@/ui/page/DidYouKnowTip'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { dayLabel } from './dayEnds'
import {
  LATE_ACTIONS,
  type LateAction,
  type LateAnswer,
  type LateTill,
  readLateSales,
  readLateSalesOfTill,
  settleLateSales,
} from './lateSales'

/**
 * Both query keys begin with this name and the save hands it to refresh, so all three have to
 * agree for a settled sale to leave the list.
 */
const QUEUE = 'late_sales_reconciliation_queue'

/**
 * The answer as far as the buttons know it: the notes are still to be typed. The added text tells
 * the manager what is being decided and is taken off again before saving.
 */
type Question = Omit<LateAnswer, 'notes'> & { what: string }

/** Sales that a till sent after their day was closed. A manager says for each, or for all of a till, what becomes of them. */
export function LateSalesList({ branchId }: { branchId: string }) {
  // Null means that no dialog is open; there is no separate flag for it.
  const [question, setQuestion] = useState<Question | null>(null)
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: [QUEUE, 'hub', branchId],
    queryFn: () => readLateSales(branchId),
  })
  // Counts sales and not rows: a till with 3 and one with 1 make 4. It is 0 as well while nothing
  // has been loaded, so the places that announce an empty queue check data too.
  const waiting = (data ?? []).reduce((sum, { sales }) => sum + sales, 0)
  return (
    <Section
      title="Late-Arriving Sales Reconciliation"
      action={
        <span className="flex items-center gap-2">
          {waiting > 0 && <State needs="now">{waiting} awaiting review</State>}
          {data && waiting === 0 && <State>All clear</State>}
          <Button
            variant="ghost"
            size="icon"
            className="size-control-sm text-muted-foreground"
            aria-label="Look for late sales again"
            disabled={isFetching}
            onClick={() => refetch()}
          >
            <RefreshCw className={cn(isFetching && 'animate-spin')} />
          </Button>
        </span>
      }
    >
      <DidYouKnowTip storageId="late-reconcile-intro">
        When an offline terminal comes back online and pushes sales for a trading day that's already been
        closed, those sales land here for a manager to handle — never silently merged. <b>Amend Prior</b>{' '}
        posts a corrective GL journal to the closed day, <b>Roll Forward</b> re-dates them into today's
        trading, and <b>Discard</b> resolves the row without posting (audit logged).
      </DidYouKnowTip>
      {error && !data && <LoadError what="The late sales" error={error} onRetry={refetch} />}
      {data && waiting === 0 && (
        <p className="mt-2 text-muted-foreground">
          No late sales — every terminal's data is reconciled with the back office.
        </p>
      )}
      {data && waiting > 0 && (
        <ul className="mt-2 divide-y divide-hairline border-t">
          {data.map((till) => (
            <TillWithLateSales
              key={till.queue_id}
              branchId={branchId}
              till={till}
              onAsk={(asked) => setQuestion({ branchId, ...asked })}
            />
          ))}
        </ul>
      )}
      <AnswerDialog question={question} onClose={() => setQuestion(null)} />
    </Section>
  )
}

interface TillProps {
  branchId: string
  till: LateTill
  /**
   * The row leaves out the branch, which the list puts in before it keeps the question.
   */
  onAsk: (question: Omit<Question, 'branchId'>) => void
}

/**
 * One till's late sales of one trading day. The buttons beside the heading answer for the whole
 * till by the row's own queue id; with more than one sale, each sale below gets its own buttons
 * and amount. A single sale needs neither these nor the toggle, as the heading already says and
 * does the same.
 */
function TillWithLateSales({ branchId, till, onAsk }: TillProps) {
  const [isOpen, setOpen] = useState(false)
  const { queue_id: queueId, trading_date, sales, total } = till
  const terminal = till.terminal_label ?? till.terminal_id ?? 'Unknown terminal'
  // The single sales are fetched when the row is opened, or at once if there is just one, whose
  // reference and reason then show without a click. Terminal and date are in the key because the
  // same till can wait with several days.
  const { data } = useQuery({
    queryKey: [QUEUE, 'hub', branchId, till.terminal_id, trading_date],
    queryFn: () => readLateSalesOfTill(branchId, till),
    enabled: isOpen || sales === 1,
  })
  // Becomes the bold line of the dialog, so that the manager sees the count, till, day and sum
  // again before confirming.
  const what = `${counted(sales, 'sale')} of ${terminal}, ${dayLabel(trading_date)}, ${money(total)}`
  return (
    <li className="py-2">
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <p className="min-w-0 grow">
          <span className="font-medium">{dayLabel(trading_date)}</span> · {terminal} ·{' '}
          {counted(sales, 'sale')} · <span className="font-medium tabular-nums">{money(total)}</span>
          {sales > 1 && (
            <Button
              variant="link"
              size="sm"
              className="max-sm:px-0"
              aria-expanded={isOpen}
              onClick={() => setOpen(!isOpen)}
            >
              {isOpen ? 'Hide sales' : 'One by one'}
            </Button>
          )}
        </p>
        <Answers onChoose={(action) => onAsk({ queueId, action, what, wholeTill: true })} />
      </div>
      {data && (
        <ul className={cn('text-muted-foreground', sales > 1 && 'mt-1 border-l pl-4')}>
          {data.map((sale) => {
            // The number given by the till comes first, then that of the sale, and last the id of
            // the queue row, which is there in any case. The answer goes by the queue row's id,
            // whichever of them is shown.
            const reference = sale.client_sale_id ?? sale.sale_id ?? sale.id
            return (
              <li key={sale.id} className="flex flex-wrap items-center gap-x-4 gap-y-1 py-1">
                <span className="min-w-0 grow text-xs wrap-anywhere">
                  Sale ref: {reference} • {sale.payment_method ?? 'unknown'} • reason: {sale.reason ?? '—'}
                </span>
                {sales > 1 && (
                  <>
                    <span className="text-foreground tabular-nums">{money(sale.amount)}</span>
                    <Answers
                      onChoose={(action) =>
                        onAsk({
                          queueId: sale.id,
                          action,
                          what: `${reference}, ${money(sale.amount)}`,
                          wholeTill: false,
                        })
                      }
                    />
                  </>
                )}
              </li>
            )
          })}
        </ul>
      )}
    </li>
  )
}

/**
 * One button per entry of LATE_ACTIONS, in the order of that table. Object.entries gives its keys
 * as plain strings, hence the cast back to LateAction.
 */
const Answers = ({ onChoose }: { onChoose: (action: LateAction) => void }) => (
  <span className="flex flex-wrap gap-2">
    {Object.entries(LATE_ACTIONS).map(([action, { button }]) => (
      <Button
        key={action}
        variant="outline"
        size="sm"
        className="max-sm:px-2"
        onClick={() => onChoose(action as LateAction)}
      >
        {button}
      </Button>
    ))}
  </span>
)

/**
 * The question alone opens the dialog, so a change to open is ignored and a change to closed is
 * passed to the parent. Answer is mounted only while there is a question, so its notes start empty
 * for the next one.
 */
function AnswerDialog({ question, onClose }: { question: Question | null; onClose: () => void }) {
  return (
    <Dialog open={question !== null} onOpenChange={(open) => open || onClose()}>
      <DialogContent>{question && <Answer question={question} onClose={onClose} />}</DialogContent>
    </Dialog>
  )
}

function Answer({ question, onClose }: { question: Question; onClose: () => void }) {
  // Takes the display text off, so that what remains can go to settleLateSales as it is, together
  // with the notes.
  const { what, ...answer } = question
  const { title, text, done } = LATE_ACTIONS[answer.action]
  const [notes, setNotes] = useState('')
  // The closures and sales are refreshed along with the queue, because an answer can change the
  // sum of a closed day or move sales into today.
  const settling = useSave(() => settleLateSales({ ...answer, notes }), {
    // For 1 settled sale the plain message is enough; for 3 it ends in "(3 sales)".
    success: ({ settled }) => (settled === 1 ? done : `${done} (${settled} sales)`),
    refresh: [QUEUE, 'day_end_closures', 'sales'],
    onSaved: onClose,
  })
  return (
    <>
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
        <DialogDescription>{text}</DialogDescription>
      </DialogHeader>
      <DialogBody className="grid gap-4">
        <p className="font-medium">{what}</p>
        <Field label="Reviewer notes (recommended)">
          {(aria) => (
            <Textarea
              {...aria}
              value={notes}
              onValueChange={setNotes}
              placeholder="Explain why this action was chosen — visible in audit log."
            />
          )}
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={settling.isPending} onClick={onClose}>
          Cancel
        </Button>
        <Button
          variant={answer.action === 'discard' ? 'destructive' : 'default'}
          disabled={settling.isPending}
          onClick={() => settling.mutate()}
        >
          {settling.isPending && <LoaderCircle className="animate-spin" />}
          Confirm
        </Button>
      </DialogFooter>
    </>
  )
}
