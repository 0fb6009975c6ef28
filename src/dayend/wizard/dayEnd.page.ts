/*
 * Registers the day-end wizard as an office page of the branch portal, served to manager roles,
 * which takes the trading date from `date` in the query if there is one.
 */
import { ClipboardCheck } from 'lucide-react'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { officePage } from '@/frame/tabs/officePage'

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
