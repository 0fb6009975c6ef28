import { GraduationCap } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'academy-admin',
  title: 'Academy Admin',
  icon: GraduationCap,
  about: 'Manage help articles, guides, and tutorial content',
  portals: ['admin'],
  words: 'help lessons',
  load: () => import('./AcademyAdminPage'),
})
