import { Layers } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

const page = {
  key: 'settings',
  title: 'Settings',
  icon: Layers,
  words: 'company details logo vat number theme profile',
}

export default [
  officePage({ ...page, portals: ['branch', 'customer'], load: () => import('./SettingsHub') }),
  // The platform as a whole is no company.
  officePage({ ...page, portals: ['admin'] }),
]
