import { ReportExportRegistry, type ReportMeta } from './exportRegistry'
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
  /** What the paper says of its days. */
  period?: string
}

/** As registered. A statement that stands in a larger report says which one it is, and of which days. */
function headOf(container: Element): Partial<ReportMeta> | undefined {
  const heads = [container, ...container.querySelectorAll('[id]')].map(({ id }) =>
    ReportExportRegistry.getMeta(id),
  )
  const [own, ...inner] = heads
  const statement = inner.find((meta) => meta !== undefined)
  return (
    own && {
      ...own,
      subtitle: statement?.subtitle ?? own.subtitle,
      period: own.period ?? statement?.period ?? narrowedTo(container),
    }
  )
}

/** The days, and what else the page says of its controls. What narrows a registered table doesn't narrow its paper. */
function narrowedTo(container: Element): string | undefined {
  const controls = [...container.querySelectorAll<HTMLElement>('[data-printed]')]
  const texts = controls
    .filter((control) => !control.closest('[data-report-table-id]'))
    .map(({ dataset }) => dataset.printed)
  return texts.filter(Boolean).join(', ') || undefined
}

/** The report that a part of the page shows, as a PDF. */
export async function buildReportPdf({
  containerId,
  title = 'Report',
  generatedBy,
}: ReportPdfOptions): Promise<ReportPdf> {
  const container = document.getElementById(containerId)
  if (!container) throw new Error('Report container not found')
  // Its paper would say that there is nothing.
  if (container.querySelector('[data-unread]')) {
    throw new Error('Part of this report has not been read yet. Wait until it is there, or try again.')
  }
  const meta = { title, generatedAt: generationTime(), ...headOf(container) }
  const [{ drawReport, reportFileName }, parts, logo] = await Promise.all([
    import('./drawReport'),
    readReportParts(container),
    meta.brandLogo ? loadImageAsPng(meta.brandLogo).catch(() => undefined) : undefined,
  ])
  const paper = drawReport({ meta, parts, logo, generatedBy })
  return { blob: paper.output('blob'), filename: reportFileName(meta.title), period: meta.period }
}
