/*
 * Stands for `@/ui/layers/toast` where a test reads what people are told, or wants to hear nothing of it:
 *
 *   vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))
 */

/** Each with its description behind a colon. */
export const toasts: string[] = []

const say = (text: unknown, more?: { description?: string }) =>
  void toasts.push([text, more?.description].filter(Boolean).join(': '))

export const notify = Object.assign(say, {
  error: say,
  warning: say,
  success: say,
  info: say,
  // Shown only where an answer takes its time.
  loading() {},
  dismiss() {},
})
