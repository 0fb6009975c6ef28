/*
 * Lists, uploads and opens the documents of a client, and puts their facts into words. An upload
 * is checked here, announced to the backend, sent to the address it returns and then confirmed
 * with a checksum; until the confirmation the document isn't listed. Opening asks the backend for
 * a new link each time. A status of 503 is taken as the word that there is no storage, both by the
 * probe and by a real upload.
 */
import { queryOptions } from '@tanstack/react-query'
import { BACKEND_URL, backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction, ServerFunctionError } from '@/core/serverFunctions'
import type { Row } from '@/core/writes'
import { day } from '@/shared/officeText'
import { openWhenKnown } from '@/shared/openAddress'
import { sha256Hex } from '@/shared/stableJson'
import { addDays, sastDateString } from '@/shared/tradingDay'
import {
  CLIENT_DOCUMENT_MAX_BYTES,
  CLIENT_DOCUMENT_MIME_TYPES,
  CLIENT_DOCUMENT_TYPES,
  type ClientDocumentType,
  isSensitive,
  type LawfulBasis,
} from './documentRules'

/**
 * Has to name the same columns as ClientDocument below.
 */
const COLUMNS =
  'id, document_type, document_name, size_bytes, mime_type, issued_on, expires_on, storage_provider, uploaded_at, created_at'

export type ClientDocument = Pick<
  Row<'client_documents'>,
  | 'id'
  | 'document_type'
  | 'document_name'
  | 'size_bytes'
  | 'mime_type'
  | 'issued_on'
  | 'expires_on'
  | 'storage_provider'
  | 'uploaded_at'
  | 'created_at'
>

/** Without uploads that were never finished. */
export const documentsOf = (clientId: string) =>
  queryOptions({
    queryKey: ['client_documents', clientId, 'list'],
    // Hides a row only if it belongs to gcs and has no uploaded_at. A provider of null needs its
    // own condition, since in SQL a comparison with null is never true. The id keeps the order
    // fixed between pages when two rows share a created_at.
    queryFn: () =>
      readAllPages((from, to) =>
        backendClient
          .from('client_documents')
          .select(COLUMNS)
          .eq('client_id', clientId)
          .or('uploaded_at.not.is.null,storage_provider.is.null,storage_provider.neq.gcs')
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to),
      ),
  })

/** Whether there is a store. Only its own word says no: who gets no answer finds out with his document. */
export const storage = queryOptions({
  queryKey: ['client_documents', 'storage'],
  // Both outcomes become an answer, so a lost connection or a refusal gives true and not a failed
  // query. Only a 503 gives false.
  queryFn: () =>
    callServerFunction('gcs-signed-upload', { probe: true }).then(
      () => true,
      (error) => !isNotConfigured(error),
    ),
})

/**
 * A class of its own, so that the upload form can tell this failure from the others.
 */
export class NoStorageError extends Error {
  constructor() {
    super('Secure document storage is not yet configured.')
  }
}

const isNotConfigured = (error: unknown) => error instanceof ServerFunctionError && error.status === 503

export const isInStore = ({ storage_provider, uploaded_at }: ClientDocument): boolean =>
  storage_provider === 'gcs' && uploaded_at !== null

/**
 * A type that isn't in the list is shown as it is stored, and a missing one as a dash.
 */
export const documentTypeLabel = (type: string | null): string =>
  CLIENT_DOCUMENT_TYPES.find(({ value }) => value === type)?.label ?? type ?? '—'

/**
 * Empty strings stand for what was left blank; uploadDocument sends them as null.
 */
export interface NewDocument {
  file: File | null
  type: ClientDocumentType
  issuedOn: string
  expiresOn: string
  lawfulBasis: LawfulBasis | ''
}

/** Why a document can't be uploaded as it is. */
export function faultOf({ file, type, lawfulBasis }: NewDocument): string | null {
  // The file comes first because the next two checks read it. Only the first fault is reported.
  if (!file) return 'Choose a file'
  if (file.size > CLIENT_DOCUMENT_MAX_BYTES) return 'File exceeds 10 MB'
  if (!CLIENT_DOCUMENT_MIME_TYPES.some((known) => known === file.type)) {
    return 'Only JPEG, PNG, WebP or PDF are allowed'
  }
  return isSensitive(type) && !lawfulBasis ? 'Select a lawful basis' : null
}

/** The file goes straight to the store, and is a document once the backend has found it there as it is here. */
export async function uploadDocument(clientId: string, document: NewDocument): Promise<void> {
  const { file, type, issuedOn, expiresOn, lawfulBasis } = document
  const fault = faultOf(document)
  // faultOf already reports a missing file; the second condition is there for the compiler, which
  // can't know that.
  if (fault || !file) throw new Error(fault ?? '')
  const reply = await callServerFunction(
    'gcs-signed-upload',
    {
      clientId,
      documentType: type,
      fileName: file.name,
      mimeType: file.type as (typeof CLIENT_DOCUMENT_MIME_TYPES)[number],
      sizeBytes: file.size,
      issuedOn: issuedOn || null,
      expiresOn: expiresOn || null,
      lawfulBasis: (isSensitive(type) && lawfulBasis) || null,
    },
    { fallback: 'Upload preparation failed' },
  ).catch(explainRefusal)
  // The same function also answers the probe, so its reply need not hold an address.
  if (!('uploadUrl' in reply) || !reply.uploadUrl || !reply.documentId) {
    throw new Error('Bad response from server')
  }
  const { documentId, uploadUrl, uploadHeaders } = reply
  // The headers belong to the address and must go out as they came: with another content type the
  // store answers 403.
  const sent = await fetch(uploadUrl, { method: 'PUT', headers: uploadHeaders, body: file })
  if (!sent.ok) throw new Error(`GCS upload failed (${sent.status})`)
  // The checksum is taken from the file here, not from what was sent, so the backend can notice
  // damage on the way. Confirming again after a lost answer does no harm.
  await callServerFunction(
    'gcs-confirm-upload',
    { documentId, checksumSha256: await sha256Hex(await file.arrayBuffer()) },
    { fallback: 'Upload succeeded but confirmation failed' },
  )
}

/**
 * Never returns, so the reply after the catch keeps its type. A 503 becomes NoStorageError, a 403
 * is put into words for the user, and any other error passes through unchanged.
 */
function explainRefusal(error: unknown): never {
  if (isNotConfigured(error)) throw new NoStorageError()
  if (!(error instanceof ServerFunctionError) || error.status !== 403) throw error
  throw new Error(
    error.reply.error === 'option_disabled'
      ? 'This tenant has not opted in to storing ID copies or proof of address.'
      : error.message,
  )
}

/** The link opens the document once, for whoever has it, so it is made for each look anew. */
export const openDocument = (documentId: string): Promise<void> =>
  openWhenKnown(async () => {
    const { downloadUrl } = await callServerFunction(
      'gcs-signed-download',
      { documentId },
      { fallback: 'Could not open document' },
    )
    if (!downloadUrl) throw new Error('No download URL returned')
    // A relative address is completed with that of the backend; an absolute one stays as it is.
    return new URL(downloadUrl, BACKEND_URL)
  })

/** Nobody renews a licence in a day. */
const WARN_DAYS = 30

/**
 * Compares dates as text, which works because they are written year first. With today at
 * 2031-05-01, 2031-04-30 has expired, 2031-05-31 is exactly 30 days off and still "soon", and
 * 2031-06-01 is simply valid.
 */
export function expiryState(
  expiresOn: string,
  today = sastDateString(),
): { text: string; needs?: 'now' | 'soon' } {
  if (expiresOn < today) return { text: `Expired ${day(expiresOn)}`, needs: 'now' }
  if (expiresOn <= addDays(today, WARN_DAYS)) return { text: `Expires ${day(expiresOn)}`, needs: 'soon' }
  return { text: `Valid until ${day(expiresOn)}` }
}

const KB = 1024

/**
 * An unknown size gives an empty string, while an empty file gives "0 B". Units go by 1024: 1023
 * stays in bytes, 1536 is "1.5 KB" and 1,048,576 is "1.00 MB".
 */
export function formatFileSize(bytes: number | null): string {
  if (bytes === null) return ''
  if (bytes < KB) return `${bytes} B`
  return bytes < KB * KB ? `${(bytes / KB).toFixed(1)} KB` : `${(bytes / KB / KB).toFixed(2)} MB`
}
