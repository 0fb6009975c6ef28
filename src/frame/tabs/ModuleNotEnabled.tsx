import { Lock } from 'lucide-react'
import { NoticeCard } from './NoticeCard'

/** For the address of a page that belongs to a feature of other companies. */
export const ModuleNotEnabled = () => (
  <NoticeCard
    icon={Lock}
    title="Module not enabled"
    text="This module is not enabled for your company. Contact support to enable it."
  />
)
