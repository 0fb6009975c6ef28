import { ReportExportRegistry } from './exportRegistry'
import { loadImageAsPng } from './loadImage'
import { readReportParts } from './pageTables'
import { generationTime } from './paperLook'

export interface ReportPdfOptions {
  containerId: string
  /** For reports that have registered none. */
  title?: string
  /** E-mail address of who asks for it. */
  generatedBy?: string
}

export interface ReportPdf {
  blob: Blob
  filename: string
}

/** The report that a part of the page shows, as a PDF. */
export async function buildReportPdf({
  containerId,
  title = 'Report',
  generatedBy,
}: ReportPdfOptions): Promise<ReportPdf> {
  const container = document.getElementById(containerId)
  if (!container) throw new Error('Report container not found')
  const meta = ReportExportRegistry.getMeta(containerId) ?? { title, generatedAt: generationTime() }
  const [{ drawReport, reportFileName }, logo] = await Promise.all([
    import('./drawReport'),
    meta.brandLogo ? loadImageAsPng(meta.brandLogo).catch(() => undefined) : undefined,
  ])
  const paper = drawReport({ meta, parts: readReportParts(container), logo, generatedBy })
  return { blob: paper.output('blob'), filename: reportFileName(meta.title) }
}
