import { Factory } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'commissary',
  title: 'Commissary',
  icon: Factory,
  portals: ['customer'],
  menuOption: 'ops.commissary',
  words: 'central kitchen',
  load: () => import('./CommissaryDispatch'),
})
