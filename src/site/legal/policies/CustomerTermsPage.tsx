/*
 * Sets CUSTOMER_TERMS in the common frame; the rental agreement has TermsPage instead.
 */
import { LegalPageLayout } from '../LegalPageLayout'
import { CUSTOMER_TERMS } from '../texts/customerTerms'

export default function CustomerTermsPage() {
  return <LegalPageLayout slug="customer-terms" effective="8 May 2026" text={CUSTOMER_TERMS} />
}
