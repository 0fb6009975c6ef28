import { ShieldAlert } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'rls-diagnostics',
  title: 'RLS Diagnostics',
  icon: ShieldAlert,
  portals: ['branch'],
  words: 'rights row rules',
  load: () => import('./RlsDiagnosticsPage'),
})
