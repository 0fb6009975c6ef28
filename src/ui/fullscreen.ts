/** Browsers of older devices know the request under these names only. */
type AnyFullscreen = HTMLElement & {
  webkitRequestFullscreen?: () => Promise<void> | undefined
  msRequestFullscreen?: () => Promise<void> | undefined
}

/** Without a touch of the user it is refused; the next touch may try again. */
export async function askForFullscreen(): Promise<void> {
  const page = document.documentElement as AnyFullscreen
  const request = page.requestFullscreen ?? page.webkitRequestFullscreen ?? page.msRequestFullscreen
  try {
    await request?.call(page)
  } catch {
    // Refused.
  }
}
