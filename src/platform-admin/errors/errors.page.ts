import { CircleAlert } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'errors',
  title: 'Error Log',
  icon: CircleAlert,
  portals: ['admin'],
  words: 'faults crash',
  load: () => import('./ErrorLogPage'),
})
