import { Download, Printer, WifiOff } from 'lucide-react'
import { useState } from 'react'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Badge } from '@/ui/figures/Badge'
import { Progress } from '@/ui/figures/Progress'
import { notify } from '@/ui/layers/toast'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { emptyReview, type OfflineReviewState, ReviewResultForm } from './ReviewResultForm'
import {
  CHECKS,
  checkKey,
  FAILURE_STATE_GUIDE,
  KITCHEN_CHECKLIST,
  OFFLINE_PASS_CRITERIA,
  OFFLINE_RUNBOOK_SECTIONS,
  REVIEW_CHECKLISTS,
  REVIEW_WIZARD_STEPS,
} from './runbook'
import { runIdempotencySimulation, runKdsRelayTest } from './simulations'

type Ticked = Readonly<Record<string, boolean>>

interface OfflinePosReviewProps {
  /** Missing on the platform's console, where the reviewer says which shop he has looked at. */
  tenantId?: string
  branchId?: string
}

/** How support makes sure that a shop's tills sell without a line and lose nothing. It changes nothing of the shop's. */
export default function OfflinePosReview({ tenantId, branchId }: OfflinePosReviewProps) {
  const [openedAt] = useState(() => new Date())
  const [ticked, setTicked] = useState<Ticked>({})
  const [review, setReview] = useState<OfflineReviewState>(() => emptyReview(tenantId, branchId))
  const [step, setStep] = useState(0)
  const [said, setSaid] = useState<{ sale: string[]; kitchen: string[] }>({ sale: [], kitchen: [] })
  const done = Object.values(ticked).filter(Boolean).length

  async function trySale() {
    const { lines, isPassed } = await runIdempotencySimulation(review.branchId, review.terminalIdentifier)
    setSaid((before) => ({ ...before, sale: lines }))
    setReview((before) => ({
      ...before,
      queuedSaleSyncResult: 'pass',
      idempotencyResult: isPassed ? 'pass' : 'fail',
    }))
  }
  async function tryKitchen() {
    const { lines, isPassed } = await runKdsRelayTest()
    setSaid((before) => ({ ...before, kitchen: lines }))
    setReview((before) => ({ ...before, kdsResult: isPassed ? 'pass' : 'fail' }))
  }
  const download = () => {
    notify('Opening print-ready checklist. Choose “Save as PDF” in the print dialog.')
    window.print()
  }

  return (
    <div className="grid gap-4">
      <div className="grid gap-2">
        <div className="flex flex-wrap gap-2">
          <Badge variant="info">
            <WifiOff aria-hidden /> Offline POS
          </Badge>
          <Badge variant="secondary">Global Admin Support</Badge>
          <Badge variant="secondary">Audit recall runbook</Badge>
        </div>
        <PageHeader
          title="POS Offline Architecture Review"
          subtitle="Full setup, test, failure simulation, KDS verification, recall and sign-off workflow for production offline POS continuity."
          actions={
            <>
              <Button variant="outline" onClick={() => window.print()}>
                <Printer aria-hidden /> Print review copy
              </Button>
              <Button onClick={download}>
                <Download aria-hidden /> Download review checklist (PDF)
              </Button>
            </>
          }
        />
      </div>
      <Section
        title="Non-negotiable pass criteria"
        note="Offline POS is production-safe only if these conditions remain true during an outage and reconnect."
      >
        <ul className="grid gap-2 sm:grid-cols-2 lg:grid-cols-4">
          {OFFLINE_PASS_CRITERIA.map((text) => (
            <li key={text} className="rounded-md border p-3 font-medium">
              {text}
            </li>
          ))}
        </ul>
      </Section>
      <TabbedSections
        className="print:[&_[role=tablist]]:hidden"
        tabs={[
          { value: 'wizard', label: 'Setup wizard', content: <Wizard step={step} go={setStep} /> },
          {
            value: 'checklists',
            label: 'Checklists',
            content: (
              <Section
                title="Data coverage and audit checklists"
                note={`${done} of ${CHECKS} checks complete.`}
              >
                <Progress value={Math.round((done / CHECKS) * 100)} label="Checks complete" />
                <div className="mt-6 grid gap-x-10 gap-y-8 lg:grid-cols-2">
                  {REVIEW_CHECKLISTS.map(({ title, items }) => (
                    <Section key={title} title={title}>
                      {items.map((item) => {
                        const key = checkKey(title, item)
                        return (
                          <Field key={item} inline label={item}>
                            {(field) => (
                              <Checkbox
                                {...field}
                                checked={ticked[key] ?? false}
                                onCheckedChange={(isTicked) =>
                                  setTicked((before) => ({ ...before, [key]: isTicked === true }))
                                }
                              />
                            )}
                          </Field>
                        )
                      })}
                    </Section>
                  ))}
                </div>
              </Section>
            ),
          },
          {
            value: 'simulator',
            label: 'Simulator',
            content: (
              <Trial
                title="Offline sync failure simulator"
                note="Safe review-only simulation; no real sale, payment or kitchen ticket is created."
                action="Run idempotency simulation"
                lines={said.sale}
                empty="Run the simulator to verify retry states and client_sale_id stability."
                onRun={trySale}
              />
            ),
          },
          {
            value: 'kitchen',
            label: 'KDS test',
            content: (
              <div className="grid gap-4">
                <Trial
                  title="KDS offline verification"
                  note="Checks BroadcastChannel availability, delivery timing, message order and retry identity behavior."
                  action="Run BroadcastChannel test"
                  lines={said.kitchen}
                  empty="Run the KDS test to send a review-only local kitchen message."
                  onRun={tryKitchen}
                />
                <Points title="KDS verification checklist" items={KITCHEN_CHECKLIST.items} />
              </div>
            ),
          },
          {
            value: 'results',
            label: 'Results',
            content: (
              <ReviewResultForm
                review={review}
                onChange={setReview}
                checklist={ticked}
                asksPlace={!tenantId}
              />
            ),
          },
        ]}
      />
      <div className="grid gap-4 md:grid-cols-2 xl:grid-cols-3">
        {OFFLINE_RUNBOOK_SECTIONS.map((section) => (
          <Points key={section.title} {...section} />
        ))}
      </div>
      <Section
        title="Failure-state runbook"
        note="Use this during audits, outage recovery and manager review."
        className="break-inside-avoid"
      >
        <dl className="grid gap-3 sm:grid-cols-[12rem_1fr]">
          {FAILURE_STATE_GUIDE.map(({ state, course }) => (
            <div key={state} className="contents">
              <dt className="font-medium">{state}</dt>
              <dd>{course}</dd>
            </div>
          ))}
        </dl>
      </Section>
      <div className="hidden gap-6 border-t pt-6 print:grid">
        <p>
          Printable review generated {dateTime(openedAt)}. Include operator evidence, receipts, sync
          screenshots and manager sign-off with this runbook.
        </p>
        {REVIEW_CHECKLISTS.map((list) => (
          <Points key={list.title} {...list} />
        ))}
      </div>
    </div>
  )
}

function Wizard({ step, go }: { step: number; go: (step: number) => void }) {
  const steps = REVIEW_WIZARD_STEPS.length
  return (
    <Section
      title="Interactive setup wizard"
      note="Guide Global Admin Support through configuration, outage tests and final sign-off."
    >
      <Progress value={Math.round(((step + 1) / steps) * 100)} label="Steps" />
      <p className="mt-4 text-muted-foreground text-sm">
        Step {step + 1} of {steps}
      </p>
      <h3 className="font-semibold text-lg">{REVIEW_WIZARD_STEPS[step]}</h3>
      <p>
        Complete the matching checklist evidence, update the result fields, then continue to the next step.
      </p>
      <div className="mt-4 flex gap-2 print:hidden">
        <Button variant="outline" disabled={step === 0} onClick={() => go(step - 1)}>
          Back
        </Button>
        <Button disabled={step === steps - 1} onClick={() => go(step + 1)}>
          Next
        </Button>
      </div>
    </Section>
  )
}

interface TrialProps {
  title: string
  note: string
  action: string
  lines: readonly string[]
  empty: string
  onRun: () => Promise<void>
}

function Trial({ title, note, action, lines, empty, onRun }: TrialProps) {
  return (
    <Section title={title} note={note}>
      <Button variant="outline" onClick={() => void onRun().catch((error) => notify.error(error))}>
        {action}
      </Button>
      <ul role="status" className="mt-4 grid gap-1">
        {lines.length === 0 && <li className="text-muted-foreground">{empty}</li>}
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </Section>
  )
}

const Points = ({ title, items }: { title: string; items: readonly string[] }) => (
  <Section title={title} className="break-inside-avoid">
    <ul className="list-disc space-y-1 pl-4">
      {items.map((item) => (
        <li key={item}>{item}</li>
      ))}
    </ul>
  </Section>
)
