/*
 * Fills ManualLayout with the rental agreement, its contents and the version and date from
 * ACCEPTED_DOCUMENTS. The 36 sections are linked by their position; the schedule for support comes
 * after them as a link of its own.
 */
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import { Badge } from '@/ui/figures/Badge'
import { CUSTOMER_TERMS_SECTIONS } from './documents'
import { ContentsLink, ManualLayout } from './ManualLayout'
import { TERMS } from './texts/terms'

const { version, effective } = ACCEPTED_DOCUMENTS.terms

export default function TermsPage() {
  // The schedule isn't one of the numbered sections, so TERMS has to spell out the id "support"
  // for this link to find it.
  return (
    <ManualLayout
      badges={
        <>
          <Badge variant="secondary">Legal</Badge>
          <Badge variant="outline">Effective {effective}</Badge>
          <Badge variant="outline">Version {version}</Badge>
        </>
      }
      title="Terms & Conditions"
      subtitle="The master rental agreement for Tillora’s point-of-sale solutions, software, hardware and support services."
      phoneNote="Mon–Fri · 08:00–17:00 SAST"
      sections={CUSTOMER_TERMS_SECTIONS}
      moreContents={
        <span className="mt-3 grid font-semibold">
          <ContentsLink to="support">↗ Support Services Schedule</ContentsLink>
        </span>
      }
      caption="Master Agreement"
      name="Rental of POS Solutions"
      text={TERMS}
    />
  )
}
