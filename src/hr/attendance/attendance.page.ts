import { Clock } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'attendance',
  title: 'Attendance',
  icon: Clock,
  about: 'Staff clock-in/out and timesheets',
  portals: ['branch', 'customer'],
  words: 'clock in hours time sheet roster staff',
  load: () => import('./TimeAttendance'),
})
