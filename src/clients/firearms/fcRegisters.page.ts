import { ClipboardList } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'fc-registers',
  title: 'Registers',
  icon: ClipboardList,
  portals: ['branch'],
  option: 'compliance.firearms',
  words: 'guns saps',
})
