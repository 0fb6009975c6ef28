import { type ExternalToast, toast as notifier } from 'sonner'

/** The kit's own area; messages without it go to the notifier's. */
export const TOAST_AREA = 'toasts'

// A confirmation is read in passing. A failure must still be there when the eyes come back from the customer.
const CONFIRMATION_MS = 5_000
const FAILURE_MS = 10_000

export const TOAST_DURATION = CONFIRMATION_MS

/** What browsers and the client library say when no reply came. It names parts of the machine and no way out. */
const NO_REPLY =
  /(\w*Error: )?(failed to fetch|load failed|networkerror when attempting to fetch resource\.?|failed to send a request to the edge function)/i

/** All that the sign-in's client says of an answer that came from in front of a server in trouble. */
const NO_WORDS = '{}'

const inPlainWords = <Text>(text: Text) => {
  if (typeof text !== 'string') return text
  if (text === NO_WORDS) return 'The server has a problem. Please try again in a minute.'
  return text.replace(NO_REPLY, 'The server did not answer. Check your internet connection.')
}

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
    description: title && inPlainWords(description),
    closeButton: failed,
    duration: failed ? FAILURE_MS : CONFIRMATION_MS,
    ...options,
  }
  return (failed ? notifier.error : notifier)(title ?? inPlainWords(description), message)
}

/** Messages in the area at the top right; errors stay longer than the rest. */
export const notify = Object.assign(
  (...message: Parameters<typeof notifier>) => notifier(...message),
  notifier,
  {
    error: (message: Parameters<typeof notifier.error>[0], options?: ExternalToast) =>
      notifier.error(inPlainWords(message), { duration: FAILURE_MS, closeButton: true, ...options }),
  },
)
