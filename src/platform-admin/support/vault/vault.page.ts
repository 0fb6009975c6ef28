import { Lock } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'vault',
  title: 'Credential Vault',
  icon: Lock,
  portals: ['admin'],
  words: 'passwords secrets keys',
  load: () => import('./CredentialVault'),
})
