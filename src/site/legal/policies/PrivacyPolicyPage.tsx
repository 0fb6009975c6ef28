/*
 * Sets the privacy policy in the common frame, with a fixed date.
 */
import { LegalPageLayout } from '../LegalPageLayout'
import { PRIVACY_POLICY } from '../texts/privacyPolicy'

export default function PrivacyPolicyPage() {
  return <LegalPageLayout slug="privacy-policy" effective="8 May 2026" text={PRIVACY_POLICY} />
}
