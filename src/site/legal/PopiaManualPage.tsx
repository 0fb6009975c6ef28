/*
 * Fills ManualLayout with the POPIA manual: its badges, headings, contents and text. The version
 * in the badge comes from ACCEPTED_DOCUMENTS, so it changes there and not here.
 * PAIA_MANUAL_SECTIONS and the numbered headings of POPIA_MANUAL have to stay in step, because the
 * contents link by position: the thirteenth entry leads to #sec-13.
 */
import { BookOpenCheck, Lock, ShieldCheck } from 'lucide-react'
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import { Badge } from '@/ui/figures/Badge'
import { PAIA_MANUAL_SECTIONS } from './documents'
import { ManualLayout } from './ManualLayout'
import { POPIA_MANUAL } from './texts/popiaManual'

export default function PopiaManualPage() {
  return (
    <ManualLayout
      badges={
        <>
          <Badge variant="secondary">
            <Lock /> Privacy
          </Badge>
          <Badge variant="outline">
            <BookOpenCheck /> Version {ACCEPTED_DOCUMENTS.popia.version}
          </Badge>
          <Badge variant="outline">
            <ShieldCheck /> POPIA & PAIA
          </Badge>
        </>
      }
      title="POPIA Compliance Manual"
      subtitle="How Tillora collects, processes, secures and shares personal information in accordance with the Protection of Personal Information Act and the Promotion of Access to Information Act."
      phoneNote="Information Officer line"
      sections={PAIA_MANUAL_SECTIONS}
      caption="Compliance Manual"
      name="Protection of Personal Information"
      text={POPIA_MANUAL}
    />
  )
}
