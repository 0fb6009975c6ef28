/*
 * Compares an uploaded file with what its row and its sender say, and marks the row as uploaded
 * only if they agree. In ask the whole file is read from the store to get its size, kind and
 * digest; run then checks the caller's right and judges these findings. Failures of the store are
 * handed on as data, so that run can settle the right and earlier confirmations first.
 */
import { z } from 'zod'
import { sha256Hex } from '../../../src/shared/stableJson'
import { Refusal, serverFunction } from '../runtime/define'
import { notConfigured, ownDocument, pathOf } from './documents'
import { kindOf } from './fileKind'
import { documentStore } from './store'

interface Found {
  isConfigured: boolean
  hasFailed?: boolean
  /** Null where no file has arrived. */
  file?: { size: number; kind: string | null; digest: string } | null
}

/** Takes a document in once the store holds the very file that its sender has. What differs is thrown away. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ documentId: z.uuid(), checksumSha256: z.string().max(64) }),
  async ask({ input, setting }): Promise<Found> {
    const store = documentStore(setting)
    if (!store) return { isConfigured: false }
    try {
      const content = await store.read(pathOf(input.documentId))
      const file = content && {
        size: content.byteLength,
        kind: kindOf(content),
        digest: await sha256Hex(content),
      }
      return { isConfigured: true, file }
    } catch (error) {
      // Not thrown on: a repeated call for a document that is already confirmed still succeeds
      // while the store is down.
      console.error('The document store could not be asked:', error)
      return { isConfigured: true, hasFailed: true }
    }
  },
  async run({ sql, input, keep, answer }) {
    const { isConfigured, hasFailed, file } = answer as Found
    const document = await ownDocument(sql, input.documentId)
    if (!isConfigured) throw notConfigured()
    // The first answer was lost.
    if (document.isUploaded && document.checksum === input.checksumSha256) return { success: true }
    // A confirmed row is never replaced or deleted by a later call with another checksum.
    if (document.isUploaded) throw new Refusal('This document is stored already, with another content.')
    if (hasFailed) throw new Refusal('The document store does not answer. Please try again.', {}, 502)
    if (!file) throw new Refusal('The file has not arrived. Please upload it again.')

    const isSame = file.size === document.size && file.digest === input.checksumSha256
    // A PDF declared as image/png can match in size and digest and still fail here by its kind.
    // The row goes in both cases, and keep() stands before the throw so that the deletion outlasts
    // the refusal.
    if (!isSame || file.kind !== document.mimeType) {
      await sql.query('delete from client_documents where id = $1', [input.documentId])
      await keep()
      throw new Refusal(
        isSame
          ? 'The file is not what its name says, so it was not kept. Save it again as JPEG, PNG, WebP or PDF.'
          : 'The file arrived damaged and was not kept. Please upload it again.',
      )
    }
    await sql.query(
      'update client_documents set uploaded_at = now(), checksum_sha256 = $2 where id = $1 and uploaded_at is null',
      [input.documentId, file.digest],
    )
    return { success: true }
  },
})
