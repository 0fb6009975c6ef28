/** Browsers of older devices know the request under these names only. */
type AnyFullscreen = HTMLElement & {
  webkitRequestFullscreen?: () => Promise<void> | undefined
  msRequestFullscreen?: () => Promise<void> | undefined
}

/** Without a touch of the user it is refused; the next touch may try again. */
export async function askForFullscreen(): Promise<void> {
  // In a frame it would take the screen from the page around it.
  if (window.self !== window.top) return
  const page = document.documentElement as AnyFullscreen
  const request = page.requestFullscreen ?? page.webkitRequestFullscreen ?? page.msRequestFullscreen
  try {
    await request?.call(page)
  } catch {
    // Refused.
  }
}
