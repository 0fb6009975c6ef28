/*
 * Describes the robot's page in the admin portal, whose console is imported when the page is
 * loaded.
 */
import { Bot } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'robot',
  title: 'Robot Test',
  icon: Bot,
  portals: ['admin'],
  words: 'qa',
  load: () => import('./RobotTestConsole'),
})
