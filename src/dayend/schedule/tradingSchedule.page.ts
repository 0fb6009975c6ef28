/*
 * Describes the trading schedule page for the office frame, its code imported only when load is
 * called.
 */
import { CalendarDays } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'trading-schedule',
  title: 'Trading Schedule',
  icon: CalendarDays,
  portals: ['branch', 'customer'],
  words: 'opening hours closed public holidays',
  load: () => import('./TradingSchedulePage'),
})
