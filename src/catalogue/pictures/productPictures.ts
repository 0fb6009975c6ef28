import { backendClient } from '@/core/backendClient'
import {
  callServerFunction,
  type FunctionInput,
  type FunctionReply,
  ServerFunctionError,
} from '@/core/serverFunctions'
import { randomText } from '@/shared/ids'
import { getThumbUrl } from '@/terminal/catalogue/productImageCache'
import { shrinkPicture } from './shrinkPicture'

const BUCKET = 'product-images'
/** A file never changes: a new picture gets a name of its own, by which tills know that it is new. */
const A_YEAR_S = '31536000'

const bucket = () => backendClient.storage.from(BUCKET)
const addressOf = (path: string): string => bucket().getPublicUrl(path).data.publicUrl

/** Gives the address under which tills find the picture. */
export async function uploadPicture(file: Blob, productId?: string): Promise<string> {
  const picture = await shrinkPicture(file)
  const path = `${productId ?? Date.now()}-${randomText(5)}.${picture.type.split('/')[1]}`
  const { error } = await bucket().upload(path, picture, {
    cacheControl: A_YEAR_S,
    upsert: false,
    contentType: picture.type,
  })
  if (error) throw error
  return addressOf(path)
}

/** The path of a file in the bucket. Null for a picture from elsewhere, whatever its address looks like. */
function storedPath(url: string): string | null {
  const own = new URL(addressOf(''), window.location.href).href
  const address = new URL(url, window.location.href).href
  return address.startsWith(own) ? decodeURIComponent(address.slice(own.length)) || null : null
}

/**
 * Deletes the file of a picture that was taken off, unless a product still shows it: a form that is cancelled leaves
 * its product as it was, and copied products share one picture. Never throws: the picture is off already.
 */
export async function discardPicture(url: string | null | undefined): Promise<void> {
  try {
    const path = url && storedPath(url)
    if (!path) return
    const { pathname, href } = new URL(url, window.location.href)
    const { data: shownBy } = await backendClient
      .from('products')
      .select('id')
      .in('image_url', [url, href, pathname])
      .limit(1)
      .throwOnError()
    if (shownBy.length > 0) return
    const { data: removed, error } = await bucket().remove([path])
    if (error) throw error
    // The rules of the bucket hide what they refuse.
    if (removed.length === 0) console.error('Error removing image:', `nothing was removed at ${path}`)
    evictCachedImage(url)
  } catch (error) {
    console.error('Error removing image:', error)
  }
}

/** Has the service worker forget its copies of a picture. */
export function evictCachedImage(url: string | null | undefined): void {
  const worker = url && navigator.serviceWorker?.controller
  if (!worker) return
  try {
    for (const copy of [url, getThumbUrl(url) ?? url]) worker.postMessage({ type: 'EVICT_IMAGE', url: copy })
  } catch {
    // It forgets them by itself after a while.
  }
}

/** Why there is no picture. Without credits, or without a model, there is none for any other product either. */
export class NoPictureError extends Error {
  override readonly name = 'NoPictureError'

  constructor(
    message: string,
    readonly isForAll: boolean,
  ) {
    super(message)
  }
}

const NO_CREDITS = 'AI credits exhausted. Please top up to continue.'
const NO_PROVIDER = 'AI provider temporarily unavailable. Please try again.'
const PAYMENT_REQUIRED = 402
/** A painter takes up to a minute. */
const PATIENCE_MS = 120_000

/** A hosted painter says with any status what went wrong. */
interface Verdict {
  credits_exhausted?: boolean
  upstream_error?: boolean
  not_configured?: boolean
  error?: string
}

/** Has a picture made of a product, and gives its address. No product shows it yet. */
export async function generatePicture(product: FunctionInput<'generate-product-image'>): Promise<string> {
  const fallback = 'Failed to generate image'
  let reply: Partial<FunctionReply<'generate-product-image'>> & Verdict
  let refusal: ServerFunctionError | undefined
  try {
    reply = await callServerFunction('generate-product-image', product, { fallback, timeoutMs: PATIENCE_MS })
  } catch (error) {
    if (!(error instanceof ServerFunctionError)) throw error
    refusal = error
    reply = error.reply
  }
  if (reply.credits_exhausted || refusal?.status === PAYMENT_REQUIRED) {
    throw new NoPictureError(reply.error || NO_CREDITS, true)
  }
  if (reply.not_configured) throw new NoPictureError(reply.error || fallback, true)
  if (reply.upstream_error) throw new NoPictureError(reply.error || NO_PROVIDER, false)
  if (refusal) throw refusal
  if (!reply.imageUrl) throw new NoPictureError(fallback, false)
  return new URL(reply.imageUrl, new URL(addressOf(''), window.location.href)).href
}
