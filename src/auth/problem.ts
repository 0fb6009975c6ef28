import { notify } from '@/ui/layers/toast'

let shown: string | number | undefined

/** A confirmation, which gives way to the next message here. */
export function showDone(...message: Parameters<typeof notify.success>): void {
  clearProblem()
  shown = notify.success(...message)
}

/** One at a time: what was wrong with the last try says nothing about this one, and on a phone it covers the form. */
export function showProblem(...message: Parameters<typeof notify.error>): void {
  clearProblem()
  shown = notify.error(...message)
}

export function clearProblem(): void {
  if (shown !== undefined) notify.dismiss(shown)
  shown = undefined
}
