import { BarChart3, TrendingUp } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

/** One page for both, so that it stays open when somebody goes from one to the other. */
const load = () => import('./RevenueGrowthPage')

export default [
  officePage({
    key: 'revenue',
    title: 'Revenue',
    icon: BarChart3,
    portals: ['admin'],
    words: 'income mrr',
    load,
  }),
  officePage({
    key: 'upsell',
    title: 'Upsell Engine',
    icon: TrendingUp,
    portals: ['admin'],
    words: 'income mrr',
    load,
  }),
]
