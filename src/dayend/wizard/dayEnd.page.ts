import { ClipboardCheck } from 'lucide-react'
import { isManagerRole } from '@/backoffice/permissions/useMayManage'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'day-end',
  title: 'Day-End Wizard',
  icon: ClipboardCheck,
  portals: ['branch'],
  needsBranch: true,
  words: 'close day z-read banking end of day',
  serves: ({ rights }) => isManagerRole(rights.role),
  load: () => import('./DayEnd'),
  props: ({ query }) => ({ tradingDate: query.get('date') ?? undefined }),
})
