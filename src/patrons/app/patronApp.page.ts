import {
  ClipboardCheck,
  type LucideIcon,
  Megaphone,
  Settings,
  ShoppingBag,
  Smartphone,
  Wallet,
} from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

/** One for all, so that the chosen company stays when the user goes from one section to the next. */
const load = () => import('./control/PatronAppControlCentre')

const page = (key: string, title: string, icon: LucideIcon, section = key) =>
  officePage({
    key: `patron-app-${key}`,
    title,
    icon,
    portals: ['admin'],
    menuOption: 'ops.patron_app',
    right: 'view_patron_app_global',
    load,
    props: () => ({ section }),
  })

/** The members' app, for the operator. */
export default [
  page('management', 'App Management', Smartphone, 'overview'),
  page('settings', 'Customer App Settings', Settings),
  page('orders', 'Orders Monitor', ShoppingBag),
  page('wallets', 'Wallets & Top-ups', Wallet),
  page('notifications', 'Push Notifications', Megaphone),
  page('rollout', 'Rollout Readiness', ClipboardCheck),
]
