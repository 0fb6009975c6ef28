import { z } from 'zod'
import { sha256Hex } from '../../../src/shared/stableJson'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { notConfigured, ownDocument } from './documents'
import { documentStore } from './store'

const LINK_S = 5 * 60

/**
 * Gives a link to a document that can be used once. The store's own links can't be that, so ours leads to one of them, and
 * writes down who has opened what. The browser follows it without the session of whoever asked: the key in it stands for him.
 */
export default serverFunction({
  access: 'anyone',
  input: z.object({ documentId: z.uuid().optional() }),
  async run(call) {
    const { sql, request, path, input, caller, setting } = call
    if (request.method === 'GET') return open(call, path.slice(1))
    if (!documentStore(setting)) throw notConfigured()
    // Elsewhere this is asked before a function runs. Whose session has ended is nobody here.
    if (caller.role === 'anon') throw new Refusal('Please sign in first.', {}, 401)
    const id = input.documentId ?? null
    await ownDocument(sql, id)
    const key = Array.from(crypto.getRandomValues(new Uint8Array(32)), (byte) =>
      byte.toString(16).padStart(2, '0'),
    ).join('')
    await sql.query('delete from internal.document_links where expires_at < now()')
    await sql.query(
      `insert into internal.document_links (key_digest, document_id, user_id, expires_at)
       values ($1, $2, $3, now() + make_interval(secs => $4))`,
      [await sha256Hex(key), id, caller.userId, LINK_S],
    )
    return { downloadUrl: `/functions/v1/gcs-signed-download/${key}` }
  },
})

async function open({ sql, setting }: FunctionCall<unknown>, key: string): Promise<Response> {
  const store = documentStore(setting)
  if (!store) throw notConfigured()
  const { rows } = await sql.query<{ path: string; name: string }>(
    `with link as (
       delete from internal.document_links where key_digest = $1 and expires_at > now() returning document_id, user_id
     ), opened as (
       select document.*, user_id from link join client_documents as document on document.id = document_id
     ), noted as (
       insert into audit_logs (customer_id, user_id, action_type, table_name, record_id, new_data)
       select tenant_id, user_id, 'client_document_opened', 'client_documents', id,
         jsonb_build_object('client_id', client_id, 'document_type', document_type)
       from opened
     )
     select storage_path as path, document_name as name from opened`,
    [await sha256Hex(key)],
  )
  const [document] = rows
  if (!document) {
    const text =
      'This link has been used, or is older than five minutes. Open the document again from its client.'
    return new Response(text, { status: 410, headers: { 'content-type': 'text/plain; charset=utf-8' } })
  }
  return new Response(null, {
    status: 302,
    headers: {
      location: await store.openLink(document.path, document.name),
      'cache-control': 'no-store',
      'referrer-policy': 'no-referrer',
    },
  })
}
