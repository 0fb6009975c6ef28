import { loadImage } from './loadImage'

/*
 * Receipt logos in the size that a printer prints, kept on the device: they must be there without a network too.
 */

const STORAGE_PREFIX = 'tillora.printLogo.v1::'
const scaled = new Map<string, string>()

/** A PNG as data URL, at most so many dots wide. */
export async function loadDownscaledLogo(url: string, maxWidth: number): Promise<string> {
  const key = `${maxWidth}::${url}`
  const known = scaled.get(key) ?? localStorage.getItem(STORAGE_PREFIX + key)
  if (known) {
    scaled.set(key, known)
    return known
  }
  const image = await loadImage(url)
  const scale = Math.min(1, maxWidth / image.naturalWidth)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(image.naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(image.naturalHeight * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Canvas 2D context unavailable')
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  const picture = canvas.toDataURL('image/png')
  scaled.set(key, picture)
  try {
    localStorage.setItem(STORAGE_PREFIX + key, picture)
  } catch {
    // A full device loads the logo again after its next start.
  }
  return picture
}

export function prewarmReceiptLogo(url: string | null | undefined, width = 384): void {
  if (url) loadDownscaledLogo(url, width).catch(() => {})
}
