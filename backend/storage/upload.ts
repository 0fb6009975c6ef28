/*
 * Turns an upload request into bytes, type, cache time and optional user metadata, whichever of
 * two shapes it comes in. A form carries these as fields, a plain body as headers. Unreadable
 * forms and metadata are refused with a 400; the name, size and type are not judged here.
 */
import { refusal } from './objects'

export interface Upload {
  content: Uint8Array
  mimetype: string
  cacheControl: string
  userMetadata?: unknown
}

const DEFAULT_CACHE = 'max-age=3600'

/** The library sends a `Blob` as a form with a nameless file, and everything else as the plain body. */
export async function readUpload(request: Request): Promise<Upload> {
  const type = request.headers.get('content-type') ?? 'application/octet-stream'
  // Only the start is compared, because the form's boundary follows it.
  if (!type.startsWith('multipart/form-data')) {
    const metadata = request.headers.get('x-metadata')
    return {
      content: new Uint8Array(await request.arrayBuffer()),
      mimetype: type,
      cacheControl: request.headers.get('cache-control') ?? DEFAULT_CACHE,
      userMetadata: metadata === null ? undefined : parse(Buffer.from(metadata, 'base64').toString()),
    }
  }
  const form = await request.formData().catch(() => {
    throw refusal(400, 'invalid_request', 'The form can not be read')
  })
  // Takes the first file under whatever field name it has.
  const file = [...form.values()].find((value) => value instanceof File)
  if (!file) throw refusal(400, 'invalid_request', 'The form holds no file')
  const cacheSeconds = form.get('cacheControl')
  const metadata = form.get('metadata')
  // Only plain digits are accepted: `60` becomes `max-age=60`, while a missing field or `1h` gives
  // the default.
  return {
    content: new Uint8Array(await file.arrayBuffer()),
    mimetype: file.type || 'application/octet-stream',
    cacheControl: /^\d+$/.test(String(cacheSeconds)) ? `max-age=${cacheSeconds}` : DEFAULT_CACHE,
    userMetadata: typeof metadata === 'string' ? parse(metadata) : undefined,
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw refusal(400, 'invalid_request', 'The metadata is not valid JSON')
  }
}
