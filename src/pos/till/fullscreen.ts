import type { Till } from './till'

/** Browsers of older tills know the request under these names only. */
type AnyFullscreen = HTMLElement & {
  webkitRequestFullscreen?: () => Promise<void> | undefined
  msRequestFullscreen?: () => Promise<void> | undefined
}

/**
 * The till counts as full screen also where the browser refuses: the layer that asks for it must not stand between
 * the cashier and the till for ever.
 */
export async function enterTillFullscreen(till: Till): Promise<void> {
  const page = document.documentElement as AnyFullscreen
  const request = page.requestFullscreen ?? page.webkitRequestFullscreen ?? page.msRequestFullscreen
  try {
    await request?.call(page)
  } catch {
    // Without a touch of the user it is refused; the next touch tries again.
  }
  till.change('screen', { isFullscreen: true })
}

export async function exitTillFullscreen(till: Till): Promise<void> {
  if (document.fullscreenElement) await document.exitFullscreen().catch(() => {})
  till.change('screen', { isFullscreen: false })
}
