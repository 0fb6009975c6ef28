/*
 * Serves the HTTP routes for stored files, keeping two things in step: rows in the database and
 * contents in the file store. New content is written before its row, and old content is removed
 * once its row is gone or replaced, so a committed row has something to point to. Work on a
 * caller's behalf runs in a transaction that first takes on their identity; public and signed
 * reads query `db` directly, after checking the bucket or the token.
 */
import { randomUUID } from 'node:crypto'
import { type Context, Hono } from 'hono'
import type { BackendContext } from '../context'
import type { Sql } from '../db/database'
import { actAs, type Caller } from '../identity'
import { filesOf } from './files'
import {
  addObject,
  checkContent,
  checkName,
  describeContent,
  explain,
  findBucket,
  findObject,
  listFolder,
  notFound,
  refusal,
} from './objects'
import { serveObject } from './serve'
import { signedAddress } from './sign'
import { readUpload } from './upload'

interface SignRequest {
  expiresIn?: number
  paths?: string[]
}

interface MoveRequest {
  bucketId: string
  sourceKey: string
  destinationKey: string
  destinationBucket?: string
}

export function storageRoutes(context: BackendContext): Hono {
  const { db } = context
  const files = filesOf(context)

  /** Under the caller's own rules. */
  async function asCaller<T>(c: Context, work: (sql: Sql, caller: Caller) => Promise<T>): Promise<T> {
    const caller = await context.callerOf(c.req.raw)
    // `actAs` has to come first and in the same transaction, or `work` would run without the
    // caller's row rules.
    return db.transaction(async (sql) => {
      await actAs(sql, caller)
      return work(sql, caller)
    })
  }

  async function upload(c: Context, overwrites: boolean): Promise<Response> {
    const { bucket: bucketId, name } = placeOf(c)
    const caller = await context.callerOf(c.req.raw)
    // Bucket, name and content are all judged before anything is written, so a refusal up to here
    // leaves nothing to undo.
    const bucket = await findBucket(db, bucketId)
    checkName(name)
    const { content, mimetype, cacheControl, userMetadata } = await readUpload(c.req.raw)
    checkContent(bucket, content.byteLength, mimetype)

    const version = await files.write(content)
    const metadata = describeContent(content, mimetype, cacheControl)
    try {
      const { id, replaced } = await db.transaction(async (sql) => {
        // This runs before `actAs`, so the caller's rules don't hide an existing row. `for update`
        // holds that row until the transaction ends, so a second overwrite waits and then reads
        // the newer version instead of the same old one.
        const { rows } = await sql.query<{ id: string; version: string }>(
          'select id, version from storage.objects where bucket_id = $1 and name = $2 for update',
          [bucketId, name],
        )
        // An overwrite keeps the row's id, so the reply has to name that one and not a new one.
        const id = rows[0]?.id ?? randomUUID()
        await actAs(sql, caller)
        const object = { id, bucketId, name, version, metadata, userMetadata }
        await addObject(sql, caller, object, overwrites)
        return { id, replaced: rows.map((row) => row.version) }
      })
      // The old content goes only after the commit; if it went earlier, a rollback would bring
      // back a row without its file. When overwriting isn't asked for, a taken name has already
      // thrown in `addObject`, so its content stays.
      await files.remove(replaced)
      return c.json({ Id: id, Key: `${bucketId}/${name}` })
    } catch (error) {
      // A refused insert leaves no row that names the new content, so nothing else would ever
      // remove it.
      await files.remove([version])
      throw error
    }
  }

  async function sign(c: Context, bucketId: string, paths: string[], expiresIn: unknown) {
    if (typeof expiresIn !== 'number' || !(expiresIn > 0)) {
      throw refusal(400, 'invalid_request', 'expiresIn must be a number of seconds above 0')
    }
    // One query under the caller's rules finds all readable paths; hidden and missing ones are
    // both just absent from the rows.
    const { rows } = await asCaller(c, (sql) =>
      sql.query<{ name: string }>(
        'select name from storage.objects where bucket_id = $1 and name = any($2::text[])',
        [bucketId, paths],
      ),
    )
    const readable = new Set(rows.map(({ name }) => name))
    // Answers follow the order of `paths`, and one unreadable path doesn't fail the others.
    return Promise.all(
      paths.map(async (path) => {
        if (!readable.has(path)) {
          const error = 'Either the object does not exist or you do not have access to it'
          return { error, path, signedURL: null }
        }
        return { error: null, path, signedURL: await signedAddress(context, bucketId, path, expiresIn) }
      }),
    )
  }

  async function servePublic(c: Context): Promise<Response> {
    const { bucket, name } = placeOf(c)
    // A private bucket looks like none at all.
    if (!(await findBucket(db, bucket)).public) throw refusal(404, 'Bucket not found', 'Bucket not found')
    return serveObject(c, files, await findObject(db, bucket, name))
  }

  async function serveSigned(c: Context): Promise<Response> {
    const { bucket, name } = placeOf(c)
    // `callerOf` takes a request, so the token from the query is put into the header of a made-up
    // one.
    const authorization = `Bearer ${c.req.query('token') ?? ''}`
    const { claims } = await context.callerOf(new Request(c.req.url, { headers: { authorization } }))
    // A sign-in token is genuine too, but opens no file.
    if (claims.url !== `${bucket}/${name}`) throw refusal(400, 'InvalidSignature', 'Invalid signature')
    // No row rules apply here: `sign` checked the right to read when it made the link, and the
    // holder may not be signed in.
    return serveObject(c, files, await findObject(db, bucket, name))
  }

  async function serveToCaller(c: Context): Promise<Response> {
    const { bucket, name } = placeOf(c)
    // A public bucket is served without working out who is asking.
    if ((await findBucket(db, bucket)).public) return servePublic(c)
    return serveObject(c, files, await asCaller(c, (sql) => findObject(sql, bucket, name)))
  }

  // Hono tries routes in the order they are added. `/object/list/x` and `/object/sign/x/y` also
  // fit `/object/:bucket/:name{.+}`, with `list` or `sign` as the bucket, so the general routes
  // must stay below the specific ones.
  return (
    new Hono()
      .post('/object/list/:bucket', async (c) => {
        const request = await bodyOf(c)
        return c.json(await asCaller(c, (sql) => listFolder(sql, c.req.param('bucket'), request)))
      })
      .post('/object/sign/:bucket', async (c) => {
        const { paths = [], expiresIn } = await bodyOf<SignRequest>(c)
        return c.json(await sign(c, c.req.param('bucket'), paths, expiresIn))
      })
      .post('/object/sign/:bucket/:name{.+}', async (c) => {
        const { bucket, name } = placeOf(c)
        const { expiresIn } = await bodyOf<SignRequest>(c)
        // The single form is a list of one, but an unreadable path becomes a 404 here instead of
        // an entry with an error.
        const [signed] = await sign(c, bucket, [name], expiresIn)
        if (!signed?.signedURL) throw notFound()
        return c.json({ signedURL: signed.signedURL })
      })
      .post('/object/move', async (c) => {
        const { bucketId, sourceKey, destinationKey, destinationBucket } = await bodyOf<MoveRequest>(c)
        checkName(destinationKey)
        // Only the row changes: its `version` goes along, so the content stays where it is. A
        // source that is missing or hidden updates no row and gives 404, and a taken destination
        // gives 409.
        const { affected } = await asCaller(c, (sql) =>
          sql
            .query(
              `update storage.objects set bucket_id = $3, name = $4, updated_at = now()
             where bucket_id = $1 and name = $2`,
              [bucketId, sourceKey, destinationBucket ?? bucketId, destinationKey],
            )
            .catch(explain),
        )
        if (!affected) throw notFound()
        return c.json({ message: 'Successfully moved' })
      })
      .post('/object/copy', async (c) => {
        const { bucketId, sourceKey, destinationKey, destinationBucket } = await bodyOf<MoveRequest>(c)
        checkName(destinationKey)
        // Reading the source and adding the copy are two transactions, with the content copied in
        // between.
        const source = await asCaller(c, (sql) => findObject(sql, bucketId, sourceKey))
        // The copy gets content of its own, so removing either file leaves the other intact. The
        // eTag carries over, as the bytes are the same.
        const copy = {
          id: randomUUID(),
          bucketId: destinationBucket ?? bucketId,
          name: destinationKey,
          version: await files.copy(source.version),
          metadata: { ...source.metadata, lastModified: new Date().toISOString() },
        }
        try {
          await asCaller(c, (sql, caller) => addObject(sql, caller, copy))
        } catch (error) {
          await files.remove([copy.version])
          throw error
        }
        return c.json({ Id: copy.id, Key: `${copy.bucketId}/${copy.name}` })
      })
      .post('/object/:bucket/:name{.+}', (c) => upload(c, c.req.header('x-upsert') === 'true'))
      .put('/object/:bucket/:name{.+}', (c) => upload(c, true))
      .delete('/object/:bucket', async (c) => {
        const { prefixes = [] } = await bodyOf<{ prefixes?: string[] }>(c)
        // Only rows that were really deleted come back, so unknown or hidden names are left out of
        // the reply without an error. `version` is needed below but kept out of what the client
        // sees.
        const { rows } = await asCaller(c, (sql) =>
          sql.query<{ version: string; object: unknown }>(
            `delete from storage.objects o where bucket_id = $1 and name = any($2::text[])
           returning version, to_jsonb(o) - 'version' as object`,
            [c.req.param('bucket'), prefixes],
          ),
        )
        await files.remove(rows.map(({ version }) => version))
        return c.json(rows.map(({ object }) => object))
      })
      .get('/object/public/:bucket/:name{.+}', servePublic)
      .get('/object/sign/:bucket/:name{.+}', serveSigned)
      .get('/object/authenticated/:bucket/:name{.+}', serveToCaller)
      .get('/object/:bucket/:name{.+}', serveToCaller)
      // Whoever asks for a smaller picture gets the whole one.
      .get('/render/image/public/:bucket/:name{.+}', servePublic)
      .get('/render/image/authenticated/:bucket/:name{.+}', serveToCaller)
  )
}

/**
 * `{.+}` lets a name span slashes: `/object/shelf/a/b.png` gives bucket `shelf` and name
 * `a/b.png`.
 */
const placeOf = (c: Context) => ({ bucket: c.req.param('bucket') ?? '', name: c.req.param('name') ?? '' })

async function bodyOf<T extends object>(c: Context): Promise<T> {
  // A body that can't be parsed becomes null and is refused like any other non-object.
  const body: unknown = await c.req.json().catch(() => null)
  if (typeof body !== 'object' || body === null)
    throw refusal(400, 'invalid_request', 'The body is not a JSON object')
  // `T` is only the handler's word for the fields; none of them is checked here.
  return body as T
}
