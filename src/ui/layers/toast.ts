import { type ExternalToast, toast as notifier } from 'sonner'
import { toFriendlyError } from '@/shared/failures/failures'

/** The kit's own area; messages without it go to the notifier's. */
export const TOAST_AREA = 'toasts'

// A confirmation is read in passing. A failure must still be there when the eyes come back from the customer.
const CONFIRMATION_MS = 5_000
const FAILURE_MS = 10_000

export const TOAST_DURATION = CONFIRMATION_MS

/** Whoever looks up when it appears reads some 16 letters a second. */
const MS_A_LETTER = 60

const readingMs = (...lines: unknown[]): number =>
  Math.max(CONFIRMATION_MS, lines.filter((line) => typeof line === 'string').join(' ').length * MS_A_LETTER)

/** What people are told: a title, or one with a second line. */
export type Said = string | ({ title: string } & ExternalToast)

type ToastMessage = {
  title?: string
  description?: string
  variant?: 'default' | 'destructive'
  duration?: number
  action?: ExternalToast['action']
}

/** A message in the kit's own area. Returns its id, by which `notify.dismiss` takes it away. */
export function toast({ title, description, variant = 'default', ...options }: ToastMessage) {
  const failed = variant === 'destructive'
  const message = {
    toasterId: TOAST_AREA,
    description: title && description,
    closeButton: failed,
    duration: failed ? FAILURE_MS : CONFIRMATION_MS,
    ...options,
  }
  return (failed ? notifier.error : notifier)(title ?? description, message)
}

/**
 * Messages in the area at the top right; errors stay longer than the rest. `notify.error` takes the error itself and
 * says what happened and what to do, or a text that was written for people.
 */
export const notify = Object.assign(
  (...message: Parameters<typeof notifier>) => notifier(...message),
  notifier,
  {
    success(message: string, options?: ExternalToast) {
      return notifier.success(message, { duration: readingMs(message, options?.description), ...options })
    },
    error(failure: unknown, options?: ExternalToast) {
      const words = typeof failure === 'string' ? { message: failure } : toFriendlyError(failure)
      const { message, ...rest } = words
      return notifier.error(message, { duration: FAILURE_MS, closeButton: true, ...rest, ...options })
    },
  },
)
