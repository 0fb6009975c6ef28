import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'

/** By the id alone: the store is asked before the database is. */
export const pathOf = (documentId: string) => `documents/${documentId}`

export const notConfigured = () => new Refusal('Secure document storage is not yet configured.', {}, 503)

/** The same companies whose `client_documents` the caller reads. */
export const OWN_COMPANIES = `(
  select customer_id from branches where id = any (access.branches('admin', '{manage_customers}')))`

export interface StoredDocument {
  mimeType: string
  size: number
  checksum: string | null
  isUploaded: boolean
}

/** A document that the caller may open. Of others he doesn't learn whether there are any. */
export async function ownDocument(sql: Sql, id: string | null): Promise<StoredDocument> {
  const { rows } = await sql.query<StoredDocument>(
    `select mime_type as "mimeType", size_bytes as size, checksum_sha256 as checksum,
       uploaded_at is not null as "isUploaded"
     from client_documents where id = $1 and storage_provider = 'gcs' and tenant_id in ${OWN_COMPANIES}`,
    [id],
  )
  if (!rows[0]) throw new Refusal('This document is gone, or you have no right to it.', {}, 403)
  return rows[0]
}
