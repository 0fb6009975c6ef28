import type { Context } from 'hono'
import type { FileStore } from './files'
import { notFound, type StoredObject } from './objects'

/** Answers with a file, or the asked part of it. */
export async function serveObject(c: Context, files: FileStore, object: StoredObject): Promise<Response> {
  const { size, mimetype, cacheControl, eTag, lastModified } = object.metadata
  const headers = new Headers({
    'content-type': mimetype,
    'cache-control': cacheControl,
    etag: eTag,
    'last-modified': new Date(lastModified).toUTCString(),
    'accept-ranges': 'bytes',
    // An uploaded page or drawing may hold a script, which must never run as one of our own pages.
    'x-content-type-options': 'nosniff',
  })
  // Browsers show no PDF in a sandbox, and a PDF can't reach the page's storage.
  if (mimetype !== 'application/pdf') headers.set('content-security-policy', 'sandbox')

  const download = c.req.query('download')
  if (download !== undefined) {
    const name = encodeURIComponent(download || object.name.split('/').at(-1)!).replaceAll("'", '%27')
    headers.set('content-disposition', `attachment; filename*=UTF-8''${name}`)
  }
  if (c.req.header('if-none-match') === eTag) return new Response(null, { status: 304, headers })

  const part = partOf(c.req.header('range'), size)
  if (part === 'none') {
    headers.set('content-range', `bytes */${size}`)
    return new Response(null, { status: 416, headers })
  }
  const { start, end } = part ?? { start: 0, end: size - 1 }
  headers.set('content-length', String(end - start + 1))
  if (part) headers.set('content-range', `bytes ${start}-${end}/${size}`)
  const isEmpty = c.req.method === 'HEAD' || size === 0
  const body = isEmpty ? null : await files.read(object.version, start, end)
  if (!body && !isEmpty) throw notFound()
  return new Response(body, { status: part ? 206 : 200, headers })
}

function partOf(range: string | undefined, size: number): { start: number; end: number } | 'none' | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (!from && !to) return null
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  return start <= end ? { start, end } : 'none'
}
