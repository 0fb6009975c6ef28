/*
 * Sets the security practices in the common frame, titled as on their card.
 */
import { LegalPageLayout } from '../LegalPageLayout'
import { SECURITY_PRACTICES } from '../texts/securityPractices'

export default function SecurityPracticesPage() {
  return <LegalPageLayout slug="security-practices" effective="8 May 2026" text={SECURITY_PRACTICES} />
}
