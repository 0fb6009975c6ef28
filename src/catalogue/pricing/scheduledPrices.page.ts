import { CalendarClock } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'scheduled-prices',
  title: 'Scheduled Prices',
  icon: CalendarClock,
  portals: ['customer'],
  words: 'price change future price',
  load: () => import('./ScheduledPricesPage'),
})
