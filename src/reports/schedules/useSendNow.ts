import { useSave } from '@/ui/record/useSave'
import { sendNow } from './schedules'

/** The runner looks every few seconds. */
const SENT_AFTER_MS = 8000

/** Sends a scheduled report at once. The lists show how it went as soon as that is known. */
export const useSendNow = (said: { success: string; failure: string }) =>
  useSave(sendNow, {
    ...said,
    refresh: ['bi_report_schedules', 'bi_report_schedule_runs'],
    onSaved: () => new Promise((resolve) => setTimeout(resolve, SENT_AFTER_MS)),
  })
