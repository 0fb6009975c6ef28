import { Building2 } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'creditors',
  title: 'Creditors',
  icon: Building2,
  portals: ['branch', 'customer'],
  words: 'accounts payable suppliers owing statement',
  props: ({ tab }) => ({ module: tab }),
})
