/*
 * Registers the Live Sessions page for the admin portal, loading its panel on demand.
 */
import { Radio } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'live-sessions',
  title: 'Live Sessions',
  icon: Radio,
  portals: ['admin'],
  words: 'remote support',
  load: () => import('./LiveSessionsPanel'),
})
