import { Package } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'serial-lookup',
  title: 'Serial Lookup',
  icon: Package,
  about: 'Trace any serial-numbered unit end-to-end — receipt, allocation, dispatch, handover.',
  portals: ['branch', 'customer'],
  menuOption: 'trace.serial_tracking',
  words: 'serial number imei warranty',
  load: () => import('./SerialLookupPage'),
})
