/*
 * Serves uploads, downloads and deletions of clients' documents on one machine, under links signed
 * in the manner of Google Cloud Storage. bucketSettings gives the host, key and secret for such
 * links, and documentBucketRoutes signs each request again with the configured secret before a
 * handler runs. The content lies in the backend's FileStore, and a row in storage.objects names
 * its version.
 */
import { createHmac, randomUUID, timingSafeEqual } from 'node:crypto'
import { type Context, Hono } from 'hono'
import type { BackendContext } from '../context'
import { signAddress } from '../functions/client-documents/signedRequest'
import { SERVER } from '../identity'
import { filesOf } from './files'
import { addObject, describeContent, findObject } from './objects'
import { serveObject } from './serve'

/*
 * On one machine, the bucket for clients' documents: it obeys the same signed links as the real one. Its files are in no list of
 * the storage, for no row rule speaks of it.
 */

const BUCKET = 'client-documents'
/**
 * Part of the host in bucketSettings and of the route below, which have to agree for a signed link
 * to arrive.
 */
const FOLDER = '/documents'

/** What a deployment sets for the real one. */
export const bucketSettings = ({ publicUrl }: Pick<BackendContext, 'publicUrl'>, tokenSecret: string) => ({
  CLIENT_DOCUMENTS_BUCKET: BUCKET,
  CLIENT_DOCUMENTS_HOST: `${publicUrl()}/storage/v1${FOLDER}`,
  CLIENT_DOCUMENTS_KEY_ID: 'local',
  CLIENT_DOCUMENTS_KEY_SECRET: createHmac('sha256', tokenSecret).update(BUCKET).digest('hex'),
})

export function documentBucketRoutes(context: BackendContext): Hono {
  const { db, setting, publicUrl } = context
  const files = filesOf(context)

  /** Signs what was asked for once more: whatever was changed about it gives another signature. */
  async function isSigned(c: Context): Promise<boolean> {
    const given = new URL(c.req.url).searchParams
    const date = given.get('X-Goog-Date') ?? ''
    // Puts the compact form into one that Date reads: 20260302T051000Z becomes
    // 2026-03-02T05:10:00Z.
    const now = new Date(date.replace(/^(....)(..)(..T..)(..)(..Z)$/, '$1-$2-$3:$4:$5'))
    const secondsToLive = Number(given.get('X-Goog-Expires'))
    // Written this way, a time that is none is over.
    if (!(Date.now() < now.getTime() + secondsToLive * 1000)) return false
    // A proxy may have changed the name by which it was asked for.
    const address = new URL(new URL(c.req.url).pathname, publicUrl())
    // The X-Goog- parameters are left out because signing makes them anew; others, such as
    // response-content-disposition, stay and are thereby covered by the signature.
    for (const [name, value] of given) {
      if (!name.startsWith('X-Goog-')) address.searchParams.append(name, value)
    }
    const names = (given.get('X-Goog-SignedHeaders') ?? '').split(';').filter((name) => name !== 'host')
    // With no secret set, a random one takes its place, and no link can match.
    const signed = await signAddress({
      method: c.req.method as 'GET',
      address,
      headers: Object.fromEntries(names.map((name) => [name, c.req.header(name) ?? ''])),
      key: { id: 'local', secret: setting('CLIENT_DOCUMENTS_KEY_SECRET') ?? randomUUID() },
      secondsToLive,
      now,
    })
    const signatures = [signed, c.req.url].map((url) =>
      Buffer.from(new URL(url).searchParams.get('X-Goog-Signature') ?? ''),
    )
    // timingSafeEqual throws on buffers of unequal length, so the lengths are compared first.
    return signatures[0]!.length === signatures[1]!.length && timingSafeEqual(signatures[0]!, signatures[1]!)
  }

  const nameOf = (c: Context) => c.req.param('name') ?? ''
  // A lookup that throws counts as an unknown name.
  const known = async (name: string) => findObject(db, BUCKET, name).catch(() => null)

  return new Hono()
    .basePath(`${FOLDER}/${BUCKET}/:name{.+}`)
    .use(async (c, next) => {
      if (!(await isSigned(c))) return c.text('SignatureDoesNotMatch', 403)
      await next()
    })
    .put(async (c) => {
      const content = new Uint8Array(await c.req.arrayBuffer())
      // Only the second number of the header is applied: 0,5000 refuses 5001 bytes with 400.
      // Without the header there is no limit here.
      const [, most] = (c.req.header('x-goog-content-length-range') ?? '').split(',')
      if (most && content.byteLength > Number(most)) return c.text('EntityTooLarge', 400)
      // A name that is taken gets 412; an upload doesn't replace what is there.
      if (await known(nameOf(c))) return c.text('PreconditionFailed', 412)
      await db.query(
        'insert into storage.buckets (id, name, public) values ($1, $1, false) on conflict do nothing',
        [BUCKET],
      )
      const metadata = describeContent(content, c.req.header('content-type') ?? '', 'private, max-age=0')
      // The file is complete before addObject writes the row, so whoever finds the row can find
      // its content.
      const version = await files.write(content)
      const object = { id: randomUUID(), bucketId: BUCKET, name: nameOf(c), version, metadata }
      await addObject(db, SERVER, object)
      return c.body(null, 200)
    })
    .get(async (c) => {
      const object = await known(nameOf(c))
      if (!object) return c.text('NoSuchKey', 404)
      const response = await serveObject(c, files, object)
      const disposition = c.req.query('response-content-disposition')
      if (disposition) response.headers.set('content-disposition', disposition)
      return response
    })
    .delete(async (c) => {
      const object = await known(nameOf(c))
      if (!object) return c.text('NoSuchKey', 404)
      // The row goes first, so that none is left naming a file already removed.
      await db.query('delete from storage.objects where id = $1', [object.id])
      await files.remove([object.version])
      return c.body(null, 204)
    })
}
