/*
 * Registers the branch portal's settings page, whose component loads through a dynamic import.
 */
import { Smartphone } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'app-settings',
  title: 'App Settings',
  icon: Smartphone,
  portals: ['branch'],
  words: 'member app ordering',
  load: () => import('./BranchAppSettings'),
})
