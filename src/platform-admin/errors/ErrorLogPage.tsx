import { PageHeader } from '@/ui/page/PageHeader'
import { ErrorLogConsole } from './ErrorLogConsole'

export default function ErrorLogPage() {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader title="Error Log" />
      <ErrorLogConsole />
    </div>
  )
}
