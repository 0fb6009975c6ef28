import { FileDown, Mail, Printer } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { downloadFile } from '@/shared/files'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Tooltip } from '@/ui/layers/Tooltip'
import { notify } from '@/ui/layers/toast'
import { buildReportPdf } from './buildReportPdf'
import { EmailReportDialog } from './EmailReportDialog'
import { printReport } from './printReport'
import { signedInEmail } from './signedInEmail'

interface ReportActionsProps {
  /** Id of the element that holds the report. */
  printContainerId?: string
  reportTitle?: string
  /** Icons only. */
  compact?: boolean
  /** Off where nobody is signed in who may send reports: a mail goes out in his name. */
  canMail?: boolean
  className?: string
}

async function downloadReport(containerId: string | undefined, title: string): Promise<void> {
  if (!containerId) throw new Error('No report container specified')
  const generatedBy = await signedInEmail()
  const { blob, filename } = await buildReportPdf({ containerId, title, generatedBy })
  downloadFile(filename, blob)
}

interface ActionProps {
  name: string
  /** Stands in the button itself, or else the name is its tip. */
  text: string | false
  disabled?: boolean
  onClick: () => void
  children: ReactNode
}

function Action({ name, text, children, ...props }: ActionProps) {
  if (text) {
    return (
      <Button variant="outline" {...props}>
        {children} {text}
      </Button>
    )
  }
  return (
    <Tooltip content={name}>
      <Button variant="outline" size="icon" aria-label={name} {...props}>
        {children}
      </Button>
    </Tooltip>
  )
}

/** What every report can be made into. */
export function ReportActions(props: ReportActionsProps) {
  const { printContainerId, reportTitle = 'Report', compact = false, canMail = true, className } = props
  const [generating, setGenerating] = useState(false)
  const [isMailing, setMailing] = useState(false)

  async function download() {
    setGenerating(true)
    try {
      await downloadReport(printContainerId, reportTitle)
      notify.success('PDF downloaded')
    } catch (error) {
      console.error('PDF export error:', error)
      notify.error(failureText(error, 'Failed to generate PDF'))
    } finally {
      setGenerating(false)
    }
  }

  return (
    <div data-report-actions className={cn('flex items-center gap-2 print:hidden', className)}>
      <Action
        name="Print report"
        text={!compact && 'Print'}
        onClick={() => void printReport(printContainerId, reportTitle)}
      >
        <Printer />
      </Action>
      <Action
        name="Download PDF"
        text={!compact && (generating ? 'Generating…' : 'PDF')}
        disabled={generating}
        onClick={download}
      >
        <FileDown />
      </Action>
      {canMail && (
        <Action name="Email report" text={!compact && 'Email'} onClick={() => setMailing(true)}>
          <Mail />
        </Action>
      )}
      {isMailing && (
        <EmailReportDialog
          containerId={printContainerId}
          title={reportTitle}
          onClose={() => setMailing(false)}
        />
      )}
    </div>
  )
}
