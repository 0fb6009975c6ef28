import { CalendarClock } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'scheduled-prices',
  title: 'Scheduled Prices',
  icon: CalendarClock,
  about: 'Queue future-dated price updates — applied automatically when due',
  portals: ['customer'],
  words: 'price change future price',
  load: () => import('./ScheduledPricesPage'),
})
