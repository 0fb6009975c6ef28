import { isWebKit } from '@/core/shell/platform'
import { failureText } from '@/shared/failures/failures'
import { downloadFile } from '@/shared/files'
import { returnFocus } from '@/shared/printPage'
import { notify } from '@/ui/layers/toast'
import { buildReportPdf } from './buildReportPdf'
import { signedInEmail } from './signedInEmail'

const FIREFOX_MESSAGE =
  'Firefox can’t print PDFs from the page — the report has been downloaded. Open it and press Ctrl+P to print.'
const SAFARI_MESSAGE =
  'Safari can’t print PDFs from the page — the report has been downloaded. Open it to print it.'
const BLOCKED_MESSAGE = 'Browser blocked direct printing — report downloaded instead'

/** A viewer that doesn't say when it has loaded would be waited for until the page is closed. */
const LOAD_LIMIT_MS = 10_000
/** The browser's PDF viewer begins to work after its frame has loaded. */
const VIEWER_MS = 800
const RETRY_MS = 500
const RETRIES = 8

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * Browsers read the document again whenever another printer or format is picked in their dialog, and close the dialog
 * when it is gone. So it stays until the next one takes its place.
 */
let removeLast = () => {}

function openInFrame(pdf: Blob): Promise<HTMLIFrameElement | null> {
  removeLast()
  const url = URL.createObjectURL(pdf)
  const frame = document.createElement('iframe')
  removeLast = () => {
    frame.remove()
    URL.revokeObjectURL(url)
  }
  frame.style.cssText = 'position:fixed;top:-9999px;left:-9999px;width:1px;height:1px;border:0;opacity:0'
  frame.setAttribute('aria-hidden', 'true')
  frame.src = url
  return new Promise((resolve) => {
    frame.onload = () => resolve(frame)
    frame.onerror = () => resolve(null)
    setTimeout(resolve, LOAD_LIMIT_MS, null)
    document.body.append(frame)
  })
}

/** False when the browser doesn't let the page print the document. */
async function openPrintDialog(pdf: Blob): Promise<boolean> {
  const view = (await openInFrame(pdf))?.contentWindow
  if (!view) return false
  await pause(VIEWER_MS)
  for (let attempt = 0; attempt <= RETRIES; attempt++) {
    if (attempt > 0) await pause(RETRY_MS)
    try {
      const focused = document.activeElement
      view.focus()
      view.print()
      returnFocus(focused)
      return true
    } catch (error) {
      console.warn('The report could not be printed yet:', error)
    }
  }
  return false
}

/** Prints the report as its PDF. A page without one is printed as it stands. */
export async function printReport(containerId?: string, title?: string): Promise<void> {
  if (!containerId) return window.print()
  try {
    const generatedBy = await signedInEmail()
    const { blob, filename } = await buildReportPdf({ containerId, title, generatedBy })
    const isFirefox = /firefox\//i.test(navigator.userAgent)
    const known = isFirefox ? FIREFOX_MESSAGE : isWebKit() ? SAFARI_MESSAGE : null
    // Without a viewer of its own, as on phones, a browser would print an empty frame.
    if (!known && navigator.pdfViewerEnabled !== false && (await openPrintDialog(blob))) return
    downloadFile(filename, blob)
    notify.info(known ?? BLOCKED_MESSAGE)
  } catch (error) {
    console.error('Print error:', error)
    notify.error(failureText(error, 'Failed to prepare print'))
  }
}
