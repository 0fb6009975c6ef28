import {
  BarChart3,
  Bell,
  ClipboardCheck,
  HandCoins,
  type LucideIcon,
  Megaphone,
  ScrollText,
  Settings,
  ShoppingBag,
  Smartphone,
  Store,
  Ticket,
  Users,
  Wallet,
} from 'lucide-react'
import { mayAdminister } from '@/frame/permissions/rightsWatch'
import { officePage } from '@/frame/tabs/officePage'

/** One for all, so that the page stays open when the user goes from one section to the next. */
const load = () => import('./AppOperationsCentre')

/** Franchisees work at their stores, and have these sections there. */
const AT_STORES = ['overview', 'orders', 'settlement', 'branches']

/** Any of them opens the centre; the sections for which it takes another are left out there. */
const KEYS = [
  'manage_patron_app_global',
  'manage_patron_app_settings',
  'manage_patron_app_wallets',
  'manage_patron_app_orders',
  'manage_patron_app_notifications',
  'manage_patron_app_rollout',
] as const

const section = (name: string, title: string, icon: LucideIcon, words?: string) =>
  officePage({
    key: `app-ops-${name}`,
    title,
    icon,
    portals: AT_STORES.includes(name) ? ['customer', 'branch'] : ['customer'],
    words,
    serves: ({ rights, tenantId }) => KEYS.some((key) => mayAdminister(rights, key, { tenantId })),
    load,
    props: () => ({ section: name }),
  })

/** The members' app, for the company. */
export default [
  section('overview', 'Overview & Readiness', Smartphone),
  section('patrons', 'Patrons (360)', Users, 'customers members'),
  section('orders', 'App Orders', ShoppingBag),
  section('wallets', 'Wallets & Top-ups', Wallet, 'balance'),
  section('ledger', 'Wallet Ledger', ClipboardCheck),
  section('reports', 'Reports', BarChart3),
  section('community', 'Community', Megaphone, 'posts campaigns'),
  section('notifications', 'Notifications', Bell, 'push messages'),
  section('support', 'Member Help', Ticket, 'tickets complaints'),
  section('settlement', 'Settlement', HandCoins, 'payout'),
  section('audit', 'Audit', ScrollText),
  section('settings', 'App Settings', Settings),
  section('branches', 'Branch Readiness', Store, 'stores'),
]
