import { Users } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'sales-reps',
  title: 'Sales Reps',
  icon: Users,
  portals: ['branch'],
  words: 'representative agent staff',
  load: () => import('./SalesRepsPage'),
})
