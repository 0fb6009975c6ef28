import { RefreshCw } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'batch-updates',
  title: 'Batch Updates',
  icon: RefreshCw,
  about: 'Schedule and execute price/menu changes across all terminals',
  portals: ['branch'],
  words: 'bulk price change edit many',
  load: () => import('./BatchUpdatesPage'),
})
