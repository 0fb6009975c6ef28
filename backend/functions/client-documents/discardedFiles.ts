import type { Database } from '../../db/database'
import { documentStore } from './store'

const AT_ONCE = 100

/**
 * Deletes the files of documents that are gone, and what somebody began to upload and never finished. A file that the store
 * could not delete stays on the list.
 */
export async function removeDiscardedFiles(
  db: Pick<Database, 'query'>,
  setting: (name: string) => string | undefined,
): Promise<void> {
  await db.query(
    `delete from client_documents
     where uploaded_at is null and storage_provider = 'gcs' and created_at < now() - interval '1 day'`,
  )
  const store = documentStore(setting)
  let isDone = !store
  while (!isDone) {
    const { rows } = await db.query<{ path: string }>(
      `select storage_path as path from internal.discarded_files where due_at <= now() order by due_at limit ${AT_ONCE}`,
    )
    for (const { path } of rows) {
      await store!.remove(path)
      await db.query('delete from internal.discarded_files where storage_path = $1', [path])
    }
    isDone = rows.length < AT_ONCE
  }
}
