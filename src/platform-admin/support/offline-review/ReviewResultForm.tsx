import { backendClient } from '@/core/backendClient'
import { useAuth } from '@/core/session/AuthProvider'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { ReviewedPlace } from './ReviewedPlace'
import { CHECKLIST_TEST_STATUS_OPTIONS, SIGN_OFF_OPTIONS } from './runbook'

export interface OfflineReviewState {
  tenantId: string
  branchId: string
  terminalIdentifier: string
  /** As a field for date and time has it, on the reviewer's own clock. */
  reviewedAt: string
  catalogReloadResult: string
  queuedSaleSyncResult: string
  kdsResult: string
  recallResult: string
  idempotencyResult: string
  failureStateNotes: string
  signOffStatus: string
}

const localMinute = (now = new Date()) =>
  new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)

export const emptyReview = (tenantId = '', branchId = ''): OfflineReviewState => ({
  tenantId,
  branchId,
  terminalIdentifier: '',
  reviewedAt: localMinute(),
  catalogReloadResult: 'not_tested',
  queuedSaleSyncResult: 'not_tested',
  kdsResult: 'not_tested',
  recallResult: 'not_tested',
  idempotencyResult: 'not_tested',
  failureStateNotes: '',
  signOffStatus: 'draft',
})

const RESULTS = [
  ['catalogReloadResult', 'Catalog reload'],
  ['queuedSaleSyncResult', 'Queued-sale sync'],
  ['kdsResult', 'KDS relay'],
  ['recallResult', 'Recall'],
  ['idempotencyResult', 'Idempotency'],
] as const

interface ReviewResultFormProps {
  review: OfflineReviewState
  onChange: (review: OfflineReviewState) => void
  checklist: Readonly<Record<string, boolean>>
  /** Whoever works in a shop's own office has no other to name. */
  asksPlace: boolean
}

async function saveReview(
  review: OfflineReviewState,
  checklist: Readonly<Record<string, boolean>>,
  userId?: string,
) {
  if (!userId) throw new Error('Sign in is required to save a review result.')
  if (!review.terminalIdentifier.trim()) throw new Error('Terminal identifier is required.')
  const at = new Date(review.reviewedAt)
  if (Number.isNaN(at.getTime())) throw new Error('Enter the date and time of the test.')
  const { error } = await backendClient.from('offline_pos_review_runs').insert({
    tenant_id: review.tenantId || null,
    branch_id: review.branchId || null,
    terminal_identifier: review.terminalIdentifier,
    reviewed_by: userId,
    reviewed_at: at.toISOString(),
    catalog_reload_result: review.catalogReloadResult,
    queued_sale_sync_result: review.queuedSaleSyncResult,
    kds_result: review.kdsResult,
    recall_result: review.recallResult,
    idempotency_result: review.idempotencyResult,
    failure_state_notes: review.failureStateNotes || null,
    checklist_state: checklist,
    sign_off_status: review.signOffStatus,
  })
  if (error) throw error
}

export function ReviewResultForm({ review, onChange, checklist, asksPlace }: ReviewResultFormProps) {
  const { user } = useAuth()
  const saving = useSave(() => saveReview(review, checklist, user?.id), {
    success: 'Offline POS review result saved.',
    failure: 'Could not save review result',
  })
  const set = (field: keyof OfflineReviewState) => (value: string) => onChange({ ...review, [field]: value })
  const text = (field: keyof OfflineReviewState, label: string, placeholder?: string, type = 'text') => (
    <Field label={label}>
      {(aria) => (
        <Input
          {...aria}
          type={type}
          placeholder={placeholder}
          value={review[field]}
          onValueChange={set(field)}
        />
      )}
    </Field>
  )
  return (
    <Section
      title="Offline test result recording"
      note="Record offline catalog reload, queued-sale sync, KDS, recall, idempotency and final support sign-off."
    >
      <div className="grid max-w-4xl gap-4 sm:grid-cols-2">
        {asksPlace && <ReviewedPlace {...review} onChange={(place) => onChange({ ...review, ...place })} />}
        {text('terminalIdentifier', 'Terminal identifier', 'POS-STORE-01')}
        {text('reviewedAt', 'Test date/time', undefined, 'datetime-local')}
        {RESULTS.map(([field, label]) => (
          <Field key={field} label={label}>
            {(aria) => (
              <Select
                {...aria}
                options={CHECKLIST_TEST_STATUS_OPTIONS}
                value={review[field]}
                onValueChange={set(field)}
              />
            )}
          </Field>
        ))}
        <Field label="Final sign-off status">
          {(aria) => (
            <Select
              {...aria}
              options={SIGN_OFF_OPTIONS}
              value={review.signOffStatus}
              onValueChange={set('signOffStatus')}
            />
          )}
        </Field>
        <Field label="Failure-state notes and manager review evidence" className="sm:col-span-2">
          {(aria) => (
            <Textarea
              {...aria}
              rows={5}
              placeholder="Record failed/retrying/needs-review observations, receipt proof, sync errors and final decision."
              value={review.failureStateNotes}
              onChange={({ target }) => set('failureStateNotes')(target.value)}
            />
          )}
        </Field>
      </div>
      <Button className="mt-4" disabled={saving.isPending} onClick={() => saving.mutate()}>
        {saving.isPending ? 'Saving…' : 'Save review result'}
      </Button>
    </Section>
  )
}
