import { ClipboardCheck } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'day-end',
  title: 'Day-End Wizard',
  icon: ClipboardCheck,
  portals: ['branch'],
  words: 'close day z-read banking end of day',
  props: ({ query }) => ({ initialTradingDate: query.get('date') ?? undefined }),
})
