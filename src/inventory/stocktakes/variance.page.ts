import { BarChart } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'variance',
  title: 'Variance',
  icon: BarChart,
  about: 'Theoretical vs actual usage — highlight discrepancies',
  portals: ['branch'],
  words: 'shrinkage difference loss theft',
  load: () => import('@/inventory/stock-reports/StockVariancePage'),
})
