import { FileBarChart } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'prep-sheets',
  title: 'Prep Sheets',
  icon: FileBarChart,
  about: 'Daily portioning tracker — opening → issues → closing → variance',
  portals: ['branch'],
  menuOption: 'ops.prep_sheets',
  words: 'preparation kitchen par',
  load: () => import('./PrepSheetsPage'),
})
