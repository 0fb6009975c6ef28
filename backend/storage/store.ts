import { randomUUID } from 'node:crypto'
import type { BackendContext } from '../context'
import type { Sql } from '../db/database'
import type { Caller } from '../identity'
import { filesOf, readPart } from './files'
import { addObject, checkName, describeContent } from './objects'

/** Each file gets a name of its own, so what is under it never changes. */
const A_YEAR = 'max-age=31536000'

/** Stores a file for a server function, and gives its address below that of the storage. */
export async function storePublicFile(
  context: BackendContext,
  sql: Sql,
  caller: Caller,
  bucketId: string,
  name: string,
  content: Blob,
): Promise<string> {
  checkName(name)
  const bytes = new Uint8Array(await content.arrayBuffer())
  const files = filesOf(context)
  const version = await files.write(bytes)
  const metadata = describeContent(bytes, content.type, A_YEAR)
  try {
    await addObject(sql, caller, { id: randomUUID(), bucketId, name, version, metadata })
  } catch (error) {
    await files.remove([version])
    throw error
  }
  return `/object/public/${bucketId}/${name}`
}

/** Removes all that lies below a folder, such as somebody's pictures. */
export async function removeFolder(
  context: BackendContext,
  sql: Sql,
  bucketId: string,
  folder: string,
): Promise<void> {
  const { rows } = await sql.query<{ version: string }>(
    'delete from storage.objects where bucket_id = $1 and starts_with(name, $2) returning version',
    [bucketId, `${folder}/`],
  )
  await filesOf(context).remove(rows.map(({ version }) => version))
}

/** For a server function, which has to know who may read it. */
export async function readStoredPart(
  context: BackendContext,
  bucketId: string,
  name: string,
  begins: number,
  length: number,
): Promise<Uint8Array<ArrayBuffer> | null> {
  const { rows } = await context.db.query<{ version: string }>(
    'select version from storage.objects where bucket_id = $1 and name = $2',
    [bucketId, name],
  )
  return rows[0] ? readPart(filesOf(context), rows[0].version, begins, length) : null
}
