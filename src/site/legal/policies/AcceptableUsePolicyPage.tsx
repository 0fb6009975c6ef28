/*
 * Sets the acceptable use policy in the common frame, with a fixed date.
 */
import { LegalPageLayout } from '../LegalPageLayout'
import { ACCEPTABLE_USE } from '../texts/acceptableUse'

export default function AcceptableUsePolicyPage() {
  return <LegalPageLayout slug="acceptable-use-policy" effective="8 May 2026" text={ACCEPTABLE_USE} />
}
