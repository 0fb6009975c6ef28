/*
 * Stores one credential for the demo company's app, valid for a limited time, and keeps a digest
 * of the code instead of the code itself.
 */
import type { Sql } from '../db/database'
import { newSalt } from '../functions/codes/secrets'
import { reviewDigestOf } from '../functions/customer-app-api/reviewCredential'
import { DEMO_TENANT_ID } from './company'
import { at, idOf, insertRows } from './rows'

/** Signs in to the members' app of the demo without a message. */
const REVIEW_PHONE = '+27600000299'
const REVIEW_CODE = '482615'

export async function seedAppReview(sql: Sql): Promise<void> {
  // The same salt must go into both the digest and the row, or the code could not be checked
  // later.
  const salt = newSalt()
  await insertRows(sql, 'internal.review_credentials', [
    {
      id: idOf('review credential', REVIEW_PHONE),
      customer_id: DEMO_TENANT_ID,
      phone: REVIEW_PHONE,
      label: 'Review of version 1.4',
      salt,
      digest: await reviewDigestOf(REVIEW_CODE, salt),
      valid_until: at(30, '17:00'),
      created_at: at(-2, '09:00'),
    },
  ])
}
