import { Sun } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'checklists',
  title: 'Shift Checklists',
  icon: Sun,
  portals: ['branch'],
  words: 'opening closing tasks duties routine',
})
