import { Activity } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'terminal-activity-reports',
  title: 'Terminal Activity Reports',
  icon: Activity,
  about:
    'Activity logs synced from POS terminals after offline incidents. Use these to diagnose what happened on a terminal before it came back online.',
  portals: ['branch', 'customer', 'admin'],
  words: 'till log',
  load: () => import('./TerminalActivityReports'),
})
