import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliDecompressSync } from 'node:zlib'
import { ACCEPTED_DOCUMENTS } from '../../src/core/site/acceptedDocuments'
import type { Backend } from '../server'
import type { Sql } from './database'

/** Makes the database of the last release, with all that stood in it (`scripts/keepRelease.ts`). */
export async function loadLastRelease(sql: Sql): Promise<void> {
  const packed = readFileSync(join(import.meta.dirname, 'lastRelease.sql.br'))
  await sql.exec(brotliDecompressSync(packed).toString())
}

/** A company as strangers open it, with all that it gets on that day. */
export async function openWithSignUp(
  { url, anonKey, context: { db } }: Backend,
  name: string,
): Promise<string> {
  const { terms, popia, indemnity, cpa, marketing } = ACCEPTED_DOCUMENTS
  const email = `${randomUUID()}@padstal.example`
  const response = await fetch(`${url}/functions/v1/direct-signup`, {
    method: 'POST',
    headers: { apikey: anonKey, 'content-type': 'application/json' },
    body: JSON.stringify({
      full_name: 'Naledi Khumalo',
      email,
      phone: '',
      password: 'koeksister',
      business_name: name,
      country: 'ZA',
      currency: 'ZAR',
      selected_plan: 'build',
      accepted_terms: true,
      terms_version: terms.version,
      accepted_popia: true,
      popia_version: popia.version,
      accepted_indemnity: true,
      indemnity_version: indemnity.version,
      accepted_cpa: true,
      cpa_version: cpa.version,
      marketing_consent_version: marketing.version,
    }),
  })
  const said = await response.text()
  if (said !== '{"success":true}') throw new Error(`No company was opened: ${said}`)
  const { rows } = await db.query<{ id: string }>('select id from customers where contact_email = $1', [
    email,
  ])
  return rows[0]!.id
}
