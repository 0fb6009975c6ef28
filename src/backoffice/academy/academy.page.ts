import { GraduationCap } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'academy',
  title: 'Learning Academy',
  icon: GraduationCap,
  portals: ['branch', 'customer', 'admin'],
  words: 'help training manual lessons',
  load: () => import('./LearningAcademy'),
})
