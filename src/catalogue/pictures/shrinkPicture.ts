/** A till stores thousands of pictures, and shows none larger than this. Kiosks and customer displays are 1,080 px wide. */
const LONGEST_SIDE = 1200
const QUALITY = 0.85

export class UnreadablePictureError extends Error {
  override readonly name = 'UnreadablePictureError'
}

/**
 * The picture as it is stored: small, upright, and without what a phone writes into it, such as the place where it was
 * taken. Throws for what this browser can't show, for tills couldn't either: HEIC of an iPhone, or a drawing program's file.
 */
export function shrinkPicture(file: Blob): Promise<Blob> {
  const shrunk = lastOne.then(() => shrink(file))
  lastOne = shrunk.catch(() => {})
  return shrunk
}

/** One after the other: unpacked, a photo takes 50 MB, and a phone that gets its line back may have forty. */
let lastOne: Promise<unknown> = Promise.resolve()

async function shrink(file: Blob): Promise<Blob> {
  const image = await decoded(file)
  const scale = Math.min(1, LONGEST_SIDE / Math.max(image.naturalWidth, image.naturalHeight))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(image.naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(image.naturalHeight * scale))
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  const webp = await encoded(canvas, 'image/webp')
  // Safari writes no WEBP, and gives a PNG in its place: ten times as much for a photo.
  return webp.type === 'image/png' && file.type === 'image/jpeg' ? encoded(canvas, 'image/jpeg') : webp
}

async function decoded(file: Blob): Promise<HTMLImageElement> {
  const address = URL.createObjectURL(file)
  const image = new Image()
  try {
    image.src = address
    await image.decode()
    if (image.naturalWidth > 0) return image
  } catch {
    // Said below.
  } finally {
    URL.revokeObjectURL(address)
  }
  throw new UnreadablePictureError('This picture can’t be read. Save it as JPG or PNG and try again.')
}

const encoded = (canvas: HTMLCanvasElement, type: string) =>
  new Promise<Blob>((resolve, reject) => {
    canvas.toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('The picture could not be made smaller'))),
      type,
      QUALITY,
    )
  })
