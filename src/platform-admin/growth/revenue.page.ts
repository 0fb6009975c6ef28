import { BarChart3, TrendingUp } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default [
  officePage({
    key: 'revenue',
    title: 'Revenue',
    icon: BarChart3,
    portals: ['admin'],
    words: 'income mrr',
  }),
  officePage({
    key: 'upsell',
    title: 'Upsell Engine',
    icon: TrendingUp,
    portals: ['admin'],
    words: 'income mrr',
  }),
]
