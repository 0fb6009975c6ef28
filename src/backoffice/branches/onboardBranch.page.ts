/*
 * Offers the store wizard to head office staff who may manage branches; finishing opens the stores
 * list, cancelling the overview.
 */
import { Store } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'onboard-branch',
  title: 'Add Store',
  icon: Store,
  portals: ['customer'],
  words: 'new store shop branch',
  right: 'manage_branches',
  headOfficeOnly: true,
  load: () => import('./StoreWizard'),
  props: ({ openTab }) => ({
    onComplete: () => openTab('branches'),
    onCancel: () => openTab('overview'),
  }),
})
