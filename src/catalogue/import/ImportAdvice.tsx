/*
 * Shows two pieces of standing advice for an import: the steps in their order, and a checklist for
 * the file. Both are drawn from lists in importGuidance and hold no state, so the wording of an
 * item is changed there. The titles and notes around them are fixed text here and have to be kept
 * in step with those lists.
 */
import { CircleCheck, TriangleAlert } from 'lucide-react'
import { cn } from '@/ui/cn'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { IMPORT_PROCESS_STEPS, IMPORT_QUALITY_CHECKLIST } from './importGuidance'

/**
 * The number in the circle is the item's own n, not its place in the list, and serves as the key,
 * so it must be unique.
 */
export function ImportProcess() {
  return (
    <Section
      title="The 8-step import process"
      note="Follow these in order. Each step is reversible until step 8 (Commit)."
    >
      <ol className="grid gap-4 pt-2">
        {IMPORT_PROCESS_STEPS.map(({ n, title, detail }) => (
          <li key={n} className="flex gap-3">
            <span className="flex size-6 shrink-0 items-center justify-center rounded-full bg-primary/10 font-semibold text-primary text-xs tabular-nums">
              {n}
            </span>
            <div>
              <p className="font-medium">{title}</p>
              <p className="text-muted-foreground">{detail}</p>
            </div>
          </li>
        ))}
      </ol>
    </Section>
  )
}

export function ImportQuality() {
  // The dividing line goes above the first item that is not ok: for ok, ok, not, not that is place
  // 2. If all are ok the result is -1, which matches no place, and no line is drawn. The note
  // holds only while the ok items come first.
  const firstAfterwards = IMPORT_QUALITY_CHECKLIST.findIndex(({ ok }) => !ok)
  return (
    <Section
      title="Pre-upload quality checklist"
      note="Run through these before clicking Commit. Items below the divider are post-import sequencing checks."
    >
      <ul className="grid gap-2.5 py-2">
        {IMPORT_QUALITY_CHECKLIST.map(({ ok, text }, place) => (
          <li key={text} className={cn('flex gap-2.5', place === firstAfterwards && 'border-t pt-3')}>
            {ok ? (
              <CircleCheck aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
            ) : (
              <TriangleAlert aria-hidden className="mt-0.5 size-4 shrink-0 text-warning" />
            )}
            {text}
          </li>
        ))}
      </ul>
      <Alert className="mt-2">
        <p>
          <strong>Automatic guards built into the wizard:</strong> required-column mapping check, per-row
          validators (numbers, dates, emails, phones), duplicate detection (SKU for products; phone-or-email
          for patrons), per-row collision decisions, full audit log of every skip / overwrite / create-new
          decision, and a 7-day rollback window after commit.
        </p>
      </Alert>
    </Section>
  )
}
