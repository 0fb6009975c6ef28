import { ESC_POS } from './commands'
import { loadImage } from './loadImage'
import { loadDownscaledLogo } from './scaledLogo'

/** Print heads know only black and white; lighter than this stays paper. */
const BLACK_BELOW = 160

const rasters = new Map<string, string>()

/**
 * The receipt logo as printer commands, centred. Empty when there is none or it can't be read: receipts print
 * without it then.
 */
export async function buildEscposLogoRaster(url: string | null | undefined, width = 384): Promise<string> {
  if (!url) return ''
  const key = `${width}::${url}`
  const known = rasters.get(key)
  if (known) return known
  try {
    // The copy on the device is there without a network too.
    const image = await loadImage(await loadDownscaledLogo(url, width))
    const size = rasterSize(image.naturalWidth, image.naturalHeight, width)
    const canvas = document.createElement('canvas')
    canvas.width = size.bytesPerRow * 8
    canvas.height = size.rows
    const context = canvas.getContext('2d', { willReadFrequently: true })
    if (!context) return ''
    context.fillStyle = '#fff'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.drawImage(image, 0, 0, canvas.width, canvas.height)
    const { data } = context.getImageData(0, 0, canvas.width, canvas.height)
    const raster = rasterCommand(data, size)
    rasters.set(key, raster)
    return raster
  } catch {
    return ''
  }
}

interface RasterSize {
  bytesPerRow: number
  rows: number
}

/** Never wider than the image itself, and in whole bytes of eight dots. */
export function rasterSize(imageWidth: number, imageHeight: number, width: number): RasterSize {
  const bytesPerRow = Math.max(1, Math.floor(Math.min(width, imageWidth || width) / 8))
  const rows = Math.max(1, Math.round((imageHeight / (imageWidth || 1)) * bytesPerRow * 8))
  return { bytesPerRow, rows }
}

/** Takes red, green, blue and opacity of each dot, row by row. */
export function rasterCommand(pixels: Uint8ClampedArray, { bytesPerRow, rows }: RasterSize): string {
  const bytes = new Uint8Array(bytesPerRow * rows)
  for (let dot = 0; dot < bytes.length * 8; dot++) {
    const at = dot * 4
    const opacity = pixels[at + 3]! / 255
    const light = (299 * pixels[at]! + 587 * pixels[at + 1]! + 114 * pixels[at + 2]!) / 1000
    if (light * opacity + 255 * (1 - opacity) < BLACK_BELOW) bytes[dot >> 3]! |= 0x80 >> (dot & 7)
  }
  const size = String.fromCharCode(bytesPerRow & 0xff, bytesPerRow >> 8, rows & 0xff, rows >> 8)
  return `${ESC_POS.INIT}\x1ba\x01\x1dv0\0${size}${textOf(bytes)}\n\x1ba\0`
}

/** Engines take only so many arguments at once. */
const SLICE = 32_768

function textOf(bytes: Uint8Array): string {
  let text = ''
  for (let at = 0; at < bytes.length; at += SLICE) {
    text += String.fromCharCode(...bytes.subarray(at, at + SLICE))
  }
  return text
}
