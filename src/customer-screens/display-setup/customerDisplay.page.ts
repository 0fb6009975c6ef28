/*
 * Registers the display settings in the branch portal; their component is imported when load is
 * called.
 */
import { Monitor } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'customer-display',
  title: 'Customer Display',
  icon: Monitor,
  portals: ['branch'],
  words: 'second screen pole display kiosk shortcut screensaver',
  load: () => import('./CustomerDisplaySettings'),
})
