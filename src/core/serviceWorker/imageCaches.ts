/*
 * Where images are kept for a till without a network. The worker answers from here, and pages put images here
 * ahead of need: both must use the same names, keys and age stamps.
 */
export const IMAGE_CACHE = 'tillora-product-images-v9'
export const META_CACHE = 'tillora-product-images-meta-v9'

/** The key of an image's age stamp. The domain can't exist, so no stamp is ever taken for an answer from outside. */
export const metaKey = (url: string): string => `https://image-age.invalid/${encodeURIComponent(url)}`

export async function stampAge(meta: Cache, url: string): Promise<void> {
  await meta.put(metaKey(url), new Response(String(Date.now())))
}

/** When the image was stored, 0 if nobody knows. */
export async function readStoredAt(meta: Cache, url: string): Promise<number> {
  const stamp = await meta.match(metaKey(url))
  return Number(await stamp?.text()) || 0
}

/** Other hosts' answers may be opaque: they show in a picture, and nobody can tell whether they are errors. */
export function isCacheableImageResponse(response: Response): boolean {
  return response.ok || response.type === 'opaque'
}
