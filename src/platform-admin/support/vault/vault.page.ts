import { Lock } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'vault',
  title: 'Credential Vault',
  icon: Lock,
  about: 'View and manage all terminal login credentials across the platform',
  portals: ['admin'],
  words: 'passwords secrets keys',
  load: () => import('./CredentialVault'),
})
