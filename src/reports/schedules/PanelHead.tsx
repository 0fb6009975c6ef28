import { PageHeader } from '@/ui/page/PageHeader'
import { Refresh } from '@/ui/page/Refresh'

interface PanelHeadProps {
  title: string
  note?: string
  isLoading: boolean
  onRefresh: () => unknown
}

/** What a panel of mails is about. They go out while it is open, so it can be read again. */
export const PanelHead = ({ title, note, ...refresh }: PanelHeadProps) => (
  <PageHeader embedded accent="none" title={title} subtitle={note} actions={<Refresh {...refresh} />} />
)
