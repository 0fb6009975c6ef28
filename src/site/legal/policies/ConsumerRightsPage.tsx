/*
 * Sets the summary of consumer rights in the common frame, with a longer title than its card and
 * the date from ACCEPTED_DOCUMENTS.
 */
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import { LegalPageLayout } from '../LegalPageLayout'
import { CONSUMER_RIGHTS } from '../texts/consumerRights'

export default function ConsumerRightsPage() {
  return (
    <LegalPageLayout
      slug="cpa-customer-rights"
      title="Your CPA & ECTA Rights — Plain-English Summary"
      effective={ACCEPTED_DOCUMENTS.cpa.effective}
      text={CONSUMER_RIGHTS}
    />
  )
}
