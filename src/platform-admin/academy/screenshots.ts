import { backendClient } from '@/core/backendClient'
import { randomText } from '@/shared/ids'

const files = () => backendClient.storage.from('academy-screenshots')

/** Until the floating layers are painted away. */
const PAINTED_MS = 250

/** Dialogs, messages, and the assistant in its corner. */
const LAYERS = '[role=dialog], [data-sonner-toaster], [data-in-corner], body > :not(#root)'

/** The page behind the open editor, as a PNG. */
export async function captureScreen(): Promise<Blob> {
  const { toBlob } = await import('html-to-image')
  const layers = document.querySelectorAll<HTMLElement>(LAYERS)
  const before = Array.from(layers, (layer) => [layer, layer.style.visibility] as const)
  for (const layer of layers) layer.style.visibility = 'hidden'
  try {
    await new Promise((resolve) => setTimeout(resolve, PAINTED_MS))
    const picture = await toBlob(document.body, {
      pixelRatio: window.devicePixelRatio || 1,
      fetchRequestInit: { mode: 'cors' },
    })
    if (!picture) throw new NoPictureError('Could not generate screenshot')
    return picture
  } finally {
    for (const [layer, visibility] of before) layer.style.visibility = visibility
  }
}

/** Its text stands by itself. */
export class NoPictureError extends Error {}

export const extensionOf = (name: string): string =>
  name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : 'png'

/** Gives the address under which everybody sees the picture. */
export async function storeScreenshot(folder: string, picture: Blob, extension: string): Promise<string> {
  const path = `${folder}/${Date.now()}-${randomText(6)}.${extension}`
  const { error } = await files().upload(path, picture, { contentType: picture.type, upsert: false })
  if (error) throw new NoPictureError(`Upload failed: ${error.message}`)
  return files().getPublicUrl(path).data.publicUrl
}
