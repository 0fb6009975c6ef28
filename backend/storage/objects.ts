/*
 * Holds the queries and rules for the rows that stand for stored files: finding buckets and
 * objects, judging names and content, building metadata, adding and listing rows. No bytes are
 * stored here; a row's `version` ties it to its content. Queries run on the `Sql` they are given,
 * so the transaction behind it decides whose row rules apply. Failures leave as `refusal` errors,
 * except database errors that `explain` doesn't know, which pass on unchanged.
 */
import { createHash } from 'node:crypto'
import { HttpError } from '../context'
import { isDatabaseError, type Sql } from '../db/database'
import type { Caller } from '../identity'

/** The library finds the real status in the body: the reply itself is always 400. */
export const refusal = (statusCode: number, error: string, message: string) =>
  new HttpError(400, { statusCode: String(statusCode), error, message })

export const notFound = () => refusal(404, 'not_found', 'Object not found')

export interface Metadata {
  eTag: string
  size: number
  mimetype: string
  cacheControl: string
  lastModified: string
  contentLength: number
  httpStatusCode: number
}

export interface StoredObject {
  id: string
  name: string
  version: string
  metadata: Metadata
}

export interface Bucket {
  id: string
  public: boolean
  file_size_limit: number | null
  allowed_mime_types: string[] | null
}

export async function findBucket(sql: Sql, id: string): Promise<Bucket> {
  const { rows } = await sql.query<Bucket>(
    'select id, public, file_size_limit, allowed_mime_types from storage.buckets where id = $1',
    [id],
  )
  if (!rows[0]) throw refusal(404, 'Bucket not found', 'Bucket not found')
  return rows[0]
}

/**
 * `\w` covers only ASCII letters, digits and underscore here, so `é` is refused, and so is `%`.
 */
const NAME = /^[\w/!\-.*'() &$@=;:+,]{1,1024}$/

/** The hosted service takes the same characters; steps such as `..` would mean another object to a browser. */
export function checkName(name: string): void {
  // A slash at either end or a double one gives an empty step: `a//b` splits into `a`, an empty
  // step and `b`, and is refused.
  if (!NAME.test(name) || name.split('/').some((step) => ['', '.', '..'].includes(step))) {
    throw refusal(400, 'InvalidKey', `Invalid key: ${name}`)
  }
}

export function checkContent(bucket: Bucket, size: number, mimetype: string): void {
  // Null means no limit, and a file of exactly the limit still passes.
  if (bucket.file_size_limit !== null && size > bucket.file_size_limit) {
    throw refusal(413, 'Payload too large', 'The object exceeded the maximum allowed size')
  }
  // Parameters and case don't count: `Text/HTML; charset=utf-8` is compared as `text/html`.
  const type = mimetype.split(';')[0]!.trim().toLowerCase()
  const isAllowed = bucket.allowed_mime_types?.some(
    (allowed) => allowed === type || (allowed.endsWith('/*') && type.startsWith(allowed.slice(0, -1))),
  )
  // Without a list the result is undefined and any type passes; an empty list gives false and
  // refuses every type.
  if (isAllowed === false) throw refusal(415, 'invalid_mime_type', `mime type ${type} is not supported`)
}

export function describeContent(content: Uint8Array, mimetype: string, cacheControl: string): Metadata {
  return {
    eTag: `"${createHash('md5').update(content).digest('hex')}"`,
    size: content.byteLength,
    mimetype,
    cacheControl,
    lastModified: new Date().toISOString(),
    contentLength: content.byteLength,
    httpStatusCode: 200,
  }
}

export interface NewObject {
  id: string
  bucketId: string
  name: string
  version: string
  metadata: Metadata
  userMetadata?: unknown
}

/** Names a stored file, under the rules of whoever the transaction acts as. */
export async function addObject(
  sql: Sql,
  caller: Caller,
  object: NewObject,
  overwrites = false,
): Promise<void> {
  // Without this clause a taken name raises a unique violation, which `explain` turns into a 409.
  // With it the existing row keeps its own id, as `id` is not among the updated columns.
  const onConflict = overwrites
    ? `on conflict (bucket_id, name) do update set version = excluded.version, metadata = excluded.metadata,
         user_metadata = excluded.user_metadata, owner = excluded.owner, owner_id = excluded.owner_id, updated_at = now()`
    : ''
  // Missing user metadata is written as null, so overwriting a file without any clears what the
  // old one had.
  await sql
    .query(
      `insert into storage.objects (id, bucket_id, name, owner, owner_id, version, metadata, user_metadata)
       values ($1, $2, $3, $4::uuid, $4::text, $5, $6::jsonb, $7::jsonb) ${onConflict}`,
      [
        object.id,
        object.bucketId,
        object.name,
        caller.userId,
        object.version,
        JSON.stringify(object.metadata),
        object.userMetadata === undefined ? null : JSON.stringify(object.userMetadata),
      ],
    )
    .catch(explain)
}

/**
 * Returning `never` lets this stand in a `.catch` without changing the promise's type. 23505 is a
 * unique violation; 42501 is what Postgres raises when row-level security refuses a new row.
 */
export function explain(error: unknown): never {
  if (isDatabaseError(error)) {
    if (error.code === '23505') throw refusal(409, 'Duplicate', 'The resource already exists')
    if (error.code === '42501') throw refusal(403, 'Unauthorized', error.message)
  }
  throw error
}

/**
 * A row that the caller's rules hide looks the same as a missing one, so both end as 404.
 */
export async function findObject(sql: Sql, bucketId: string, name: string): Promise<StoredObject> {
  const { rows } = await sql.query<StoredObject>(
    'select id, name, version, metadata from storage.objects where bucket_id = $1 and name = $2',
    [bucketId, name],
  )
  if (!rows[0]) throw notFound()
  return rows[0]
}

export interface ListRequest {
  prefix?: string
  search?: string
  limit?: number
  offset?: number
  sortBy?: { column?: string; order?: string }
}

/**
 * A column name can't be a query parameter and goes into the SQL as text, so it has to be one of
 * these.
 */
const SORTED = ['name', 'created_at', 'updated_at', 'last_accessed_at']

/** The files of one folder and, as entries without an id, the folders in it. */
export async function listFolder(sql: Sql, bucketId: string, request: ListRequest): Promise<unknown[]> {
  const folder = (request.prefix ?? '').replace(/^\/+|\/+$/g, '')
  const { column = 'name', order = 'asc' } = request.sortBy ?? {}
  if (!SORTED.includes(column)) throw refusal(400, 'invalid_column', `Can't sort by ${column}`)
  // With folder `a` and files `a/x.txt`, `a/b/1` and `a/b/2`, `rest` is `x.txt`, `b/1` and `b/2`:
  // the first half groups the last two into one entry `b`, the second gives `x.txt`. Folders have
  // null dates, so they come last in ascending date order and first in descending. Sorting by name
  // as well keeps pages steady when dates are equal.
  const { rows } = await sql.query<{ entry: unknown }>(
    `with found as (
       select *, substr(name, length($2) + 1) as rest from storage.objects
       where bucket_id = $1 and starts_with(name, $2)
     ), entries as (
       select split_part(rest, '/', 1) as name, null::uuid as id, null::timestamptz as updated_at,
         null::timestamptz as created_at, null::timestamptz as last_accessed_at, null::jsonb as metadata
       from found where strpos(rest, '/') > 0 group by 1
       union all
       select rest, id, updated_at, created_at, last_accessed_at, metadata
       from found where strpos(rest, '/') = 0
     )
     select to_jsonb(entries) as entry from entries where strpos(lower(name), lower($3)) > 0
     order by ${column} ${order === 'desc' ? 'desc' : 'asc'}, name limit $4 offset $5`,
    [
      bucketId,
      folder && `${folder}/`,
      request.search ?? '',
      Math.min(request.limit ?? 100, 1000),
      request.offset ?? 0,
    ],
  )
  return rows.map(({ entry }) => entry)
}
