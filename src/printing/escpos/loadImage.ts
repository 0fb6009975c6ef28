import { withTimeout } from '@/shared/withTimeout'

/** A customer waits for the receipt, and a stalled line would hold it for minutes. */
const IMAGE_MS = 1500

/** Without the sender's permission a canvas may show an image but never give its dots away. */
export function loadImage(url: string): Promise<HTMLImageElement> {
  const image = new Image()
  const loaded = new Promise<HTMLImageElement>((resolve, reject) => {
    image.crossOrigin = 'anonymous'
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error('Failed to load logo image'))
    image.src = url
  })
  return withTimeout(loaded, IMAGE_MS, 'receipt logo image load')
}
