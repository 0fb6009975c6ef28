import { Compass } from 'lucide-react'
import { NoticeCard } from './NoticeCard'

export function TabNotAvailableNotice({ tab, onBack }: { tab: string; onBack: () => void }) {
  return (
    <NoticeCard
      icon={Compass}
      title="This section isn't available here"
      text={`The requested tab “${tab}” isn't available from this portal. Head back to the overview to continue.`}
      action="Back to Command Center"
      onAction={onBack}
    />
  )
}
