/*
 * Holds the product tour as plain data: an ordered list of slides, each with its texts, an icon
 * and the mock screen that goes with them. The order is the story, so a slide can't be moved on
 * its own: the overview comes first, then a store in trouble, the cause, the fix, the effect on
 * the figures and finally the billing. Nothing is rendered here. `icon` and `Screen` are component
 * references, which whoever shows a slide turns into elements.
 */
import {
  CreditCard,
  LayoutDashboard,
  Lock,
  type LucideIcon,
  Search,
  TrendingUp,
  TriangleAlert,
} from 'lucide-react'
import type { ComponentType } from 'react'
import { SubscriptionBilling } from './SubscriptionBilling'
import { CommandCentre, FinancialImpact, FixAndLock, RecipeVariance, StoreInDetail } from './screens'

interface Slide {
  /**
   * Differs from slide to slide in the list below, and has to stay so wherever slides are told
   * apart by it.
   */
  id: string
  title: string
  description: string
  valueProp: string
  icon: LucideIcon
  /**
   * Takes no props, so a screen has to bring along whatever it shows.
   */
  Screen: ComponentType
}

/** One story, told from head office. */
export const TOUR_SLIDES: Slide[] = [
  {
    id: 'dashboard',
    title: 'Command Center',
    description:
      'Your whole franchise at a glance: live figures, alerts and the performance of every store, on one screen.',
    valueProp: 'You see the health of every store at once, without calling a single branch manager.',
    icon: LayoutDashboard,
    Screen: CommandCentre,
  },
  {
    id: 'store-issue',
    title: 'Spot Issues Instantly',
    description:
      'The system flags a store whose gross profit is falling and whose stock doesn’t add up. You open it to see more.',
    valueProp: 'Problems surface before they become costly.',
    icon: TriangleAlert,
    Screen: StoreInDetail,
  },
  {
    id: 'root-cause',
    title: 'Find the Root Cause',
    description:
      'A recipe variance comes to light: too much of a costly ingredient on every burger. And somebody changed prices without permission.',
    valueProp: 'You stop leaks that nobody knew of.',
    icon: Search,
    Screen: RecipeVariance,
  },
  {
    id: 'fix',
    title: 'Fix & Lock It Down',
    description:
      'Head office locks the recipe, pushes the corrected version to all stores and takes back the permission to change prices.',
    valueProp: 'One action fixes every store.',
    icon: Lock,
    Screen: FixAndLock,
  },
  {
    id: 'finance',
    title: 'See the Financial Impact',
    description: 'Margins recover, and the corrected cost reaches the profit and loss by itself.',
    valueProp: 'Every fix shows in your financials at once.',
    icon: TrendingUp,
    Screen: FinancialImpact,
  },
  {
    id: 'subscriptions',
    title: 'Subscription & Billing Engine',
    description:
      'A franchisee’s payment fails. It is tried again, collected and posted to the journal, all by itself.',
    valueProp: 'Nobody has to chase payments.',
    icon: CreditCard,
    Screen: SubscriptionBilling,
  },
]
