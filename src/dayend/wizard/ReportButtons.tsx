import { Printer } from 'lucide-react'
import { useAuth } from '@/core/session/AuthProvider'
import { printReport } from '@/frame/output/printReport'
import { ReportActions } from '@/frame/output/ReportActions'
import { Button } from '@/ui/Button'

interface ReportButtonsProps {
  /** Of the element that holds the report. */
  id: string
  title: string
}

/** A till prints a day's report. Whoever has signed in himself may also keep it or send it. */
export function ReportButtons({ id, title }: ReportButtonsProps) {
  const { user } = useAuth()
  if (user) return <ReportActions compact printContainerId={id} reportTitle={title} />
  return (
    <Button
      variant="outline"
      size="icon"
      aria-label="Print report"
      onClick={() => void printReport(id, title)}
    >
      <Printer />
    </Button>
  )
}

export const PrintSlip = ({ id, title }: ReportButtonsProps) => (
  <Button variant="outline" onClick={() => void printReport(id, title)}>
    <Printer />
    Print A4 Slip
  </Button>
)
