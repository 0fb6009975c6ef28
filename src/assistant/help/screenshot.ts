const LARGEST_FILE = 4 * 1024 * 1024
/** At this size the words of a page can still be read. */
const LONGEST_SIDE = 1600
const QUALITY = 0.85

/** Why a file isn't taken, in words for people. */
export function problemOf(file: File): string | null {
  if (!file.type.startsWith('image/')) return 'Only images are supported'
  return file.size > LARGEST_FILE ? 'Image must be under 4MB' : null
}

/** The picture as data, no larger than it has to be. */
export async function pictureFrom(file: File): Promise<string> {
  const picture = await createImageBitmap(file)
  const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(picture.width * scale)
  canvas.height = Math.round(picture.height * scale)
  const paper = canvas.getContext('2d')!
  // What shines through would turn black.
  paper.fillStyle = 'white'
  paper.fillRect(0, 0, canvas.width, canvas.height)
  paper.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  return canvas.toDataURL('image/jpeg', QUALITY)
}
