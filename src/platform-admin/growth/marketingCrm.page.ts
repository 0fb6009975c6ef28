import { Megaphone } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'marketing-crm',
  title: 'Marketing & CRM',
  icon: Megaphone,
  portals: ['admin'],
  words: 'leads campaigns outreach trial emails online',
  load: () => import('../marketing/MarketingCrm'),
})
