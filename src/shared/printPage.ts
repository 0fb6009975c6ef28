/** Browsers take the frame's content into the print dialog; after it nobody needs the frame. */
const FRAME_LIFETIME_MS = 60_000
/** A logo that doesn't load must not hold a receipt back. */
const IMAGE_WAIT_MS = 3_000

async function imagesLoaded(page: Document): Promise<void> {
  const waiting = [...page.images]
    .filter((image) => !image.complete)
    .map((image) => image.decode().catch(() => {}))
  await Promise.race([Promise.all(waiting), new Promise((resolve) => setTimeout(resolve, IMAGE_WAIT_MS))])
}

/** Prints a whole HTML page without leaving the screen. */
export async function printHtmlInHiddenFrame(html: string): Promise<void> {
  const frame = document.createElement('iframe')
  frame.style.cssText = 'position:fixed;right:0;bottom:0;width:0;height:0;border:0'
  frame.setAttribute('aria-hidden', 'true')
  document.body.appendChild(frame)
  const page = frame.contentDocument
  const view = frame.contentWindow
  if (!page || !view) {
    frame.remove()
    throw new Error('Could not access iframe for printing')
  }
  page.open()
  page.write(html)
  page.close()
  await imagesLoaded(page)
  view.addEventListener('afterprint', () => setTimeout(() => frame.remove(), 0), { once: true })
  setTimeout(() => frame.remove(), FRAME_LIFETIME_MS)
  view.focus()
  view.print()
}

/**
 * Opens a whole HTML page in a window of its own and prints it. False means that the browser blocked the
 * window; the caller tells the user. Call it straight from the click, or every browser blocks it.
 */
export function printHtmlInWindow(html: string): boolean {
  const view = window.open('', '_blank')
  if (!view) return false
  view.document.open()
  view.document.write(html)
  view.document.close()
  void imagesLoaded(view.document).then(() => {
    view.focus()
    view.print()
  })
  return true
}
