import { Monitor } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'desktop-releases',
  title: 'Desktop Releases',
  icon: Monitor,
  portals: ['admin'],
  words: 'installer download update',
  load: () => import('./DesktopReleases'),
})
