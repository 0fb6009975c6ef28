import { PackageCheck } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'picking-slips',
  title: 'Picking Slips',
  icon: PackageCheck,
  about: 'Warehouse pick list per sales order — pick, verify serials, then create the delivery note.',
  portals: ['branch', 'customer'],
  option: 'docs.picking_slips',
  words: 'pick pack warehouse',
  load: () => import('./PickingSlipsPage'),
})
