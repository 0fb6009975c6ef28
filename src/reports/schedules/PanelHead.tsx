import { RefreshCw } from 'lucide-react'
import { Button } from '@/ui/Button'
import { PageHeader } from '@/ui/PageHeader'

interface PanelHeadProps {
  title: string
  note?: string
  isReading: boolean
  onRefresh: () => unknown
}

/** What a panel of mails is about. They go out while it is open, so it can be read again. */
export const PanelHead = ({ title, note, isReading, onRefresh }: PanelHeadProps) => (
  <PageHeader
    embedded
    accent="none"
    title={title}
    subtitle={note}
    actions={
      <Button size="sm" variant="outline" disabled={isReading} onClick={() => void onRefresh()}>
        <RefreshCw className={isReading ? 'animate-spin' : undefined} /> Refresh
      </Button>
    }
  />
)
