import { Building2, CreditCard, DollarSign, FileText, Settings, Smartphone, Ticket } from 'lucide-react'
import { tabPath } from '../tabs/officePage'
import { menuOf } from './navMenu'

export const ADMIN_NAV_MENU = menuOf('admin', [
  { label: 'Quick Access', flat: true, items: ['analytics'] },
  {
    label: 'Client Centre',
    icon: Building2,
    path: tabPath('customers'),
    items: ['customers', 'tree', 'branches', 'marketing-crm', 'web-analytics'],
  },
  {
    label: 'Subscriptions',
    icon: CreditCard,
    path: tabPath('billing'),
    items: [{ key: 'billing', title: 'Overview' }],
  },
  {
    label: 'Revenue',
    icon: DollarSign,
    path: tabPath('revenue'),
    items: [{ key: 'revenue', title: 'Dashboard' }, 'platform-bi', 'upsell', 'integration'],
  },
  {
    label: 'App Operations',
    icon: Smartphone,
    path: tabPath('patron-app-management'),
    items: [
      'patron-app-management',
      'patron-app-settings',
      'patron-app-orders',
      'patron-app-wallets',
      'patron-app-notifications',
      'patron-app-rollout',
    ],
  },
  {
    label: 'Admin',
    icon: Settings,
    path: tabPath('admin-hub'),
    items: [
      'admin-hub',
      'admin-users-hub',
      'terminals',
      'offline-terminals',
      'terminal-versions',
      { title: 'Releases', path: '/releases', icon: FileText },
      'system-health',
      'security-hub',
      'backups',
      'demo-hub',
      'audits-hub',
      'popia',
      'academy-admin',
      'communications',
    ],
  },
  {
    label: 'Support',
    icon: Ticket,
    path: tabPath('support'),
    items: [
      'email-inbox',
      'support',
      'chat',
      'live-sessions',
      'zippie-help',
      'offline-pos-review',
      'terminal-activity-reports',
      'sync-log',
      'desktop-releases',
      'agents',
      'robot',
    ],
  },
  { label: 'Learning Academy', flat: true, items: ['academy'] },
])
