/*
 * Registers the approvals inbox as an office page for two portals, loading its component on
 * demand.
 */
import { Inbox } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'approvals',
  title: 'Approvals',
  icon: Inbox,
  portals: ['customer', 'admin'],
  words: 'authorise pending',
  load: () => import('./ApprovalInbox'),
})
