/** How long a page without pictures gets to lay itself out. */
const LAYOUT_MS = 200
const LAYOUT_WITH_IMAGES_MS = 300
/** A logo that doesn't load must not hold a receipt back for longer. */
const IMAGE_WAIT_MS = 5000
/** Between two keys of a scanner, or of a cashier's code. */
const KEYS_REST_MS = 300
/** Somebody may type for long, and a customer waits for the receipt. */
const KEYS_WAIT_MS = 3000

const isLoaded = (image: HTMLImageElement) => image.complete && image.naturalWidth > 0

const settled = (image: HTMLImageElement) =>
  isLoaded(image) ||
  new Promise((resolve) => {
    image.addEventListener('load', resolve, { once: true })
    image.addEventListener('error', resolve, { once: true })
  })

async function imagesSettled(page: Document): Promise<void> {
  let guard: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<void>((resolve) => {
    guard = setTimeout(() => {
      console.warn('[Print] Image load timeout — printing without all images')
      resolve()
    }, IMAGE_WAIT_MS)
  })
  await Promise.race([Promise.all([...page.images].map(settled)), limit])
  clearTimeout(guard)
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * A browser drops the keys that arrive while it hands a page to the printer, and right after a sale the next cashier
 * signs in and scans: an article with one digit less is not found, or is another one.
 */
async function printBetweenKeys(layOut: Promise<void>, print: () => void): Promise<void> {
  let lastKeyAt = Number.NEGATIVE_INFINITY
  const hear = () => {
    lastKeyAt = performance.now()
  }
  window.addEventListener('keydown', hear, true)
  try {
    await layOut
    const latest = performance.now() + KEYS_WAIT_MS
    while (performance.now() - lastKeyAt < KEYS_REST_MS && performance.now() < latest) await pause(50)
    print()
  } finally {
    window.removeEventListener('keydown', hear, true)
  }
}

/**
 * An iPad goes on while its dialog is open, and reads the page again once a printer is chosen, however long that takes. So
 * it stays until the next one is printed.
 */
let removePrinted = () => {}

/**
 * Prints a whole HTML page without leaving the screen. The dialog opens later, and nobody learns what becomes of it.
 * `beforePrint` sees the page once its pictures have their sizes.
 */
export function printHtmlInHiddenFrame(html: string, beforePrint?: (page: Document) => void): void {
  const frame = document.createElement('iframe')
  // A frame without a size would lay the page out in one narrow column.
  frame.style.cssText =
    'position:fixed;top:-10000px;left:-10000px;width:302px;height:600px;border:0;visibility:hidden'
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
  void printWhenReady(page, view, beforePrint).finally(() => {
    removePrinted()
    removePrinted = () => frame.remove()
  })
}

async function laidOut(page: Document): Promise<void> {
  if (page.images.length) await imagesSettled(page)
  await pause(page.images.length ? LAYOUT_WITH_IMAGES_MS : LAYOUT_MS)
}

async function printWhenReady(
  page: Document,
  view: Window,
  beforePrint?: (page: Document) => void,
): Promise<void> {
  try {
    await printBetweenKeys(laidOut(page), () => {
      beforePrint?.(page)
      const focused = document.activeElement
      view.focus()
      view.print()
      returnFocus(focused)
    })
  } catch (error) {
    console.error('Browser print failed:', error)
  }
}

/** Else the frame swallows all keys from now on, such as the code of the next cashier. */
export function returnFocus(element: Element | null): void {
  window.focus()
  if (element instanceof HTMLElement && element !== document.body) element.focus({ preventScroll: true })
  if (document.activeElement instanceof HTMLIFrameElement) document.activeElement.blur()
}

/**
 * Opens a whole HTML page in a window of its own and prints it. False means that the browser blocked the
 * window; the caller tells the user. Call it straight from the click, or browsers block it: a page that still has to be
 * read is handed over as a promise.
 */
export function printHtmlInWindow(html: string | Promise<string>): boolean {
  const view = window.open('', '_blank')
  if (!view) return false
  const print = async () => {
    const page = await html
    view.document.open()
    view.document.write(page)
    view.document.close()
    await imagesSettled(view.document)
    view.focus()
    view.print()
  }
  // Why there is no page is said by who has asked for it.
  print().catch(() => view.close())
  return true
}
