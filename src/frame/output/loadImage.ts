import type { ReportLogo } from './paperFrame'

/** The picture at the address, in the one form that every PDF takes. Fails where its server keeps it to itself. */
export async function loadImageAsPng(url: string): Promise<ReportLogo> {
  const image = new Image()
  image.crossOrigin = 'anonymous'
  image.src = url
  await image.decode()
  const canvas = document.createElement('canvas')
  const { naturalWidth: w, naturalHeight: h } = image
  Object.assign(canvas, { width: w, height: h })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('canvas ctx')
  context.drawImage(image, 0, 0)
  return { dataUrl: canvas.toDataURL('image/png'), w, h }
}
