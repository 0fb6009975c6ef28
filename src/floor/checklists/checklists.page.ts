import { Sun } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'checklists',
  title: 'Shift Checklists',
  icon: Sun,
  about: 'Morning / afternoon / evening task routines',
  portals: ['branch'],
  needsBranch: true,
  words: 'opening closing tasks duties routine',
  load: () => import('./ShiftChecklistsPage'),
})
