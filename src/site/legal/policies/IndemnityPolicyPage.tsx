/*
 * Sets the indemnity policy in the common frame, titled as on its card.
 */
import { LegalPageLayout } from '../LegalPageLayout'
import { INDEMNITY_POLICY } from '../texts/indemnityPolicy'

export default function IndemnityPolicyPage() {
  return <LegalPageLayout slug="indemnity-policy" effective="8 May 2026" text={INDEMNITY_POLICY} />
}
