/*
 * Prepares the upload of a client's document: it checks the caller's right and the company's
 * options, inserts a row and returns a link to which the browser sends the file itself. The
 * content never passes through here, so type and size are only what the sender claims until the
 * upload is confirmed. Until then uploaded_at stays empty, and such rows are cleared away after a
 * day.
 */
import { z } from 'zod'
import {
  CLIENT_DOCUMENT_MAX_BYTES,
  CLIENT_DOCUMENT_MIME_TYPES,
  CLIENT_DOCUMENT_TYPES,
  isSensitive,
  LAWFUL_BASES,
} from '../../../src/clients/documents/documentRules'
import { Refusal, serverFunction } from '../runtime/define'
import { notConfigured, OWN_COMPANIES, pathOf } from './documents'
import { documentStore } from './store'

const valuesOf = <Value extends string>(list: readonly { value: Value }[]) => list.map(({ value }) => value)

const document = z.object({
  clientId: z.uuid(),
  documentType: z.enum(valuesOf(CLIENT_DOCUMENT_TYPES)),
  fileName: z.string().trim().min(1).max(255),
  mimeType: z.enum(CLIENT_DOCUMENT_MIME_TYPES),
  sizeBytes: z.int().min(1, 'The file is empty').max(CLIENT_DOCUMENT_MAX_BYTES, 'File exceeds 10 MB'),
  issuedOn: z.iso.date().nullish(),
  expiresOn: z.iso.date().nullish(),
  lawfulBasis: z.enum(valuesOf(LAWFUL_BASES)).nullish(),
})

/** The link by which a browser puts a client's document into the store, and the row that waits for it. */
export default serverFunction({
  access: 'signed-in',
  /** A probe only asks whether there is a store. */
  input: z.union([document, z.object({ probe: z.literal(true) })]),
  async run({ sql, input, setting }) {
    const store = documentStore(setting)
    if (!store) throw notConfigured()
    // Comes after the check for a store, so a probe fails with 503 where none is set up, and
    // before anything that needs a client.
    if ('probe' in input) return { ok: true }
    const { clientId, documentType, fileName, mimeType, sizeBytes, issuedOn, expiresOn, lawfulBasis } = input

    const isPersonal = isSensitive(documentType)
    // One query settles both right and option: no row means that the client is unknown or not the
    // caller's, and both get the same refusal. Only an option set for the whole company counts,
    // not one of a branch.
    const { rows } = await sql.query<{ tenantId: string; isOn: boolean }>(
      `select tenant_id as "tenantId", exists (
         select from company_options as option
         where option.tenant_id = client.tenant_id and branch_id is null and enabled and option_key = $2) as "isOn"
       from fin_customers as client where id = $1 and tenant_id in ${OWN_COMPANIES}`,
      [clientId, isPersonal ? 'docs.client_id_documents' : 'docs.client_documents'],
    )
    const [client] = rows
    if (!client) throw new Refusal("You have no right to this client's documents.", {}, 403)
    if (!client.isOn && isPersonal) throw new Refusal('option_disabled', {}, 403)
    if (!client.isOn) {
      throw new Refusal('The option “Client Documents” is switched off for this company.', {}, 403)
    }
    // Only sensitive types need a lawful basis; for others one that was sent is dropped and null
    // is stored.
    if (isPersonal && !lawfulBasis) throw new Refusal('Select a lawful basis')

    // Made here and not by the database, because the path is built from the id and both go into
    // the same insert.
    const documentId = crypto.randomUUID()
    const path = pathOf(documentId)
    await sql.query(
      `insert into client_documents (id, tenant_id, client_id, document_type, document_name, mime_type, size_bytes,
         issued_on, expires_on, lawful_basis, storage_provider, storage_region, storage_path)
       values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, 'gcs', $11, $12)`,
      [
        documentId,
        client.tenantId,
        clientId,
        documentType,
        fileName,
        mimeType,
        sizeBytes,
        issuedOn ?? null,
        expiresOn ?? null,
        isPersonal ? lawfulBasis : null,
        store.region,
        path,
      ],
    )
    const { url, headers } = await store.uploadLink(path, mimeType)
    return { documentId, uploadUrl: url, uploadHeaders: headers }
  },
})
