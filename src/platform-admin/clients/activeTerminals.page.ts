/*
 * Registers the terminals tab for the admin portal, with its list imported only on load.
 */
import { Monitor } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'terminals',
  title: 'Terminals',
  icon: Monitor,
  portals: ['admin'],
  words: 'tills registers devices pos kiosk',
  load: () => import('./ActiveTerminalsList'),
})
