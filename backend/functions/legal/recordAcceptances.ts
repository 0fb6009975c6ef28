import { ACCEPTED_DOCUMENTS } from '../../../src/core/site/acceptedDocuments'
import { sha256Hex } from '../../../src/shared/stableJson'
import { CONSUMER_RIGHTS } from '../../../src/site/legal/texts/consumerRights'
import { INDEMNITY_POLICY } from '../../../src/site/legal/texts/indemnityPolicy'
import { POPIA_MANUAL } from '../../../src/site/legal/texts/popiaManual'
import { TERMS } from '../../../src/site/legal/texts/terms'
import type { Sql } from '../../db/database'

const TEXTS = { terms: TERMS, popia: POPIA_MANUAL, indemnity: INDEMNITY_POLICY, cpa: CONSUMER_RIGHTS }

interface Acceptance {
  userId: string
  at: string
  /** Of the network, and of the browser. */
  address: string | null
  userAgent: string | null
}

/**
 * Keeps that somebody has accepted all that nobody registers without. The digest is made here, of the text that the page is
 * drawn from: one that a page sends would prove nothing. The consent to marketing is recorded where `profiles` changes.
 */
export async function recordAcceptances(sql: Sql, { userId, at, ...device }: Acceptance): Promise<void> {
  for (const [type, text] of Object.entries(TEXTS)) {
    const { version } = ACCEPTED_DOCUMENTS[type as keyof typeof TEXTS]
    await sql.query(
      `insert into legal_acceptances
         (user_id, document_type, document_version, document_hash, accepted_at, ip_address, user_agent)
       values ($1, $2, $3, $4, $5, $6, $7)`,
      [userId, type, version, await sha256Hex(text), at, device.address, device.userAgent],
    )
  }
  await sql.query(
    `update profiles set terms_version = $3, terms_accepted_at = $2, popia_version = $4, popia_accepted_at = $2
     where id = $1`,
    [userId, at, ACCEPTED_DOCUMENTS.terms.version, ACCEPTED_DOCUMENTS.popia.version],
  )
}
