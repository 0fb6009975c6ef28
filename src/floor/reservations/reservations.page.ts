import { CalendarDays } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'reservations',
  title: 'Reservations',
  icon: CalendarDays,
  about: 'Manage bookings by date, time, and party size',
  portals: ['branch'],
  needsBranch: true,
  menuOption: 'ops.reservations',
  words: 'booking table guest',
  load: () => import('./ReservationsPage'),
})
