import { Package } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'serial-lookup',
  title: 'Serial Lookup',
  icon: Package,
  portals: ['branch', 'customer'],
  menuOption: 'trace.serial_tracking',
  words: 'serial number imei warranty',
  load: () => import('./SerialLookupPage'),
})
