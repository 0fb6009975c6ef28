import { useEffect } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { ReportExportRegistry } from '@/reports/output/exportRegistry'
import { generationTime } from '@/reports/output/paperLook'
import { day } from '@/shared/officeText'

/** The element that is printed, whichever statement it holds. */
export const STATEMENT_PAPER = 'report-afs'
export const STATEMENT_TITLE = 'Financial Reports'

/** Heads the paper with what stands open, and for when. */
export function useStatementPaper(subtitle: string, to?: string, from?: string): void {
  const { tenantName } = usePortalContext().context
  useEffect(() => {
    ReportExportRegistry.setMeta(STATEMENT_PAPER, {
      title: STATEMENT_TITLE,
      subtitle,
      organisation: tenantName,
      period: to && (from ? `${day(from)} to ${day(to)}` : `As at ${day(to)}`),
      generatedAt: generationTime(),
    })
  }, [subtitle, to, from, tenantName])
}
