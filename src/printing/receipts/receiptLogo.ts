import { withTimeout } from '@/shared/withTimeout'
import { loadImage } from '../escpos/loadImage'

/** A customer waits for the receipt. */
const LOGO_MS = 1500

/** The logo as data URL, so that the page needs no network while its print dialog is open. */
export async function inlineReceiptLogo(url: string | null | undefined): Promise<string | undefined> {
  if (!url || navigator.onLine === false) return
  try {
    return await withTimeout(fetchLogo(url), LOGO_MS, 'receipt logo fetch')
  } catch (error) {
    console.warn('[Print] CORS fetch failed, trying canvas approach', error)
  }
  try {
    return await drawLogo(url)
  } catch (error) {
    console.warn('[Print] All logo inlining methods failed — logo will be omitted', error)
  }
}

async function fetchLogo(url: string): Promise<string> {
  const response = await fetch(url, { mode: 'cors', credentials: 'omit', cache: 'force-cache' })
  if (!response.ok) throw new Error(`Logo fetch failed: ${response.status}`)
  const blob = await response.blob()
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(new Error('Failed to read logo blob'))
    reader.readAsDataURL(blob)
  })
}

async function drawLogo(url: string): Promise<string> {
  const image = await loadImage(url)
  const canvas = document.createElement('canvas')
  canvas.width = image.naturalWidth
  canvas.height = image.naturalHeight
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No canvas context')
  context.drawImage(image, 0, 0)
  return canvas.toDataURL('image/png')
}

/** Sizes the logo on the page. A device may have its own, which support staff set by hand. */
export interface LogoFitConfig {
  /** "auto": a share of the page's width. "fixed": millimetres. */
  mode: 'auto' | 'fixed'
  widthPct: number
  maxHeightMm: number
  fixedWidthMm: number
}

export const LOGO_FIT_DEFAULTS: Readonly<LogoFitConfig> = {
  mode: 'auto',
  widthPct: 60,
  maxHeightMm: 15,
  fixedWidthMm: 25,
}

export function getLogoFitConfig(): LogoFitConfig {
  try {
    return { ...LOGO_FIT_DEFAULTS, ...JSON.parse(localStorage.getItem('tillora.print.logoFit') ?? '{}') }
  } catch {
    return { ...LOGO_FIT_DEFAULTS }
  }
}

const PIXELS_PER_MM = 96 / 25.4
/** 80 mm paper without its margins, where the page itself can't say. */
const BODY_WIDTH = 272

/** Wide logos get their share of the width, high ones stop at the greatest height. */
export function logoSize(
  image: { naturalWidth: number; naturalHeight: number },
  bodyWidth: number,
  { mode, widthPct, maxHeightMm, fixedWidthMm }: LogoFitConfig,
): { width: number; height: number } {
  const share = Math.min(Math.max(widthPct, 10), 100) / 100
  const wanted = mode === 'fixed' ? fixedWidthMm * PIXELS_PER_MM : (bodyWidth || BODY_WIDTH) * share
  const maxHeight = maxHeightMm * PIXELS_PER_MM
  const aspect = (image.naturalHeight || maxHeight) / (image.naturalWidth || wanted)
  const width = Math.min(wanted, maxHeight / aspect)
  return { width, height: width * aspect }
}

export function fitReceiptLogo(page: Document): void {
  try {
    for (const image of page.querySelectorAll<HTMLImageElement>('img.receipt-logo')) {
      const size = logoSize(image, page.body.clientWidth, getLogoFitConfig())
      image.width = Math.round(size.width)
      image.height = Math.round(size.height)
      const millimetres = (pixels: number) => `${(pixels / PIXELS_PER_MM).toFixed(2)}mm`
      const [width, height] = [millimetres(size.width), millimetres(size.height)]
      const styles = { width, height, 'max-width': width, 'max-height': height, display: 'block' }
      for (const [name, value] of Object.entries(styles)) image.style.setProperty(name, value, 'important')
    }
  } catch (error) {
    console.warn('[Print] Logo auto-fit failed:', error)
  }
}
