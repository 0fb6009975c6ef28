import { notify } from '@/ui/toast'
import { lastNumberSegment } from '../escpos/lines'

/**
 * Tells the till that slips didn't come out, as "Printer: what is wrong with it". It stays until somebody closes it:
 * nobody cooks what the kitchen doesn't know of.
 */
export function reportPrintIssue(errors: readonly string[], orderNumber?: string | null): void {
  notify.warning(`Kitchen print issue on ${errors.length} printer(s)`, {
    id: 'kitchen-print-issue',
    description: orderNumber ? `Order ${lastNumberSegment(orderNumber)} — ${errors[0]}` : errors[0],
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
  })
}
