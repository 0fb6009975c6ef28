import type { ReactNode } from 'react'
import type { CentreActionName, CentreReply } from './appOperations'

export interface CentreProps {
  customerId: string
  overview: CentreReply<'overview'>
}

export interface CentreSection {
  section: string
  label: string
  /** What it reads first. Whoever may not ask for that doesn't see the tab. */
  asks?: CentreActionName
  load: () => Promise<{ default: (props: CentreProps) => ReactNode }>
}

/** The tabs of the app's centre, in their order. Each also has an address of its own, in `appOperations.page.ts`. */
// biome-ignore format: one line for each, which git joins when several people add one.
export const CENTRE_SECTIONS: readonly CentreSection[] = [
  { section: 'overview', label: 'Overview', load: () => import('./OverviewSection') },
  { section: 'patrons', label: 'Patrons', asks: 'patrons', load: () => import('../members/MembersSection') },
  { section: 'orders', label: 'App Orders', asks: 'orders', load: () => import('../settlement/OrdersSection') },
  { section: 'wallets', label: 'Wallets', asks: 'wallets', load: () => import('./WalletsSection') },
  { section: 'ledger', label: 'Wallet Ledger', asks: 'ledger', load: () => import('./WalletLedgerSection') },
  { section: 'reports', label: 'Reports', asks: 'reports', load: () => import('../members/ReportsSection') },
  { section: 'community', label: 'Community', asks: 'community_list', load: () => import('../campaigns/CommunityPosts') },
  { section: 'notifications', label: 'Notifications', asks: 'campaign_list', load: () => import('../campaigns/PushCampaigns') },
  { section: 'support', label: 'Member Help', asks: 'support_tickets', load: () => import('./MemberHelpSection') },
  { section: 'settlement', label: 'Settlement', asks: 'settlement', load: () => import('../settlement/SettlementSection') },
  { section: 'audit', label: 'Audit', asks: 'audit', load: () => import('../members/AuditSection') },
  { section: 'settings', label: 'App Settings', asks: 'app_review_credentials', load: () => import('./AppSettingsSection') },
  { section: 'branches', label: 'Branch Readiness', load: () => import('./BranchReadinessSection') },
]
