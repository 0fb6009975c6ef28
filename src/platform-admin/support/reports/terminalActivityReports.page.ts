import { Activity } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'terminal-activity-reports',
  title: 'Terminal Activity Reports',
  icon: Activity,
  portals: ['branch', 'customer', 'admin'],
  words: 'till log',
  load: () => import('./TerminalActivityReports'),
})
