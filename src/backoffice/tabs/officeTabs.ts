import type { ReactNode } from 'react'
import { hasPage } from '@/core/routes/routes'
import type { CompanyOptionKey } from '../options/companyOptionsRegistry'

/** A branch, a company's or franchisee's head office, or the platform's operator: each has a back office of its own. */
export type PortalKind = 'branch' | 'customer' | 'admin'

/** What a page can be told about where it was opened. */
export interface TabPlace {
  tab: string
  tenantId?: string
  branchId?: string
  /** The rest of the address. */
  query: URLSearchParams
  openTab: (key: string) => void
}

interface TabBase {
  /** The page is at `/dashboard?tab=<key>`. */
  key: string
  title: string
  portals: readonly PortalKind[]
  /** Without this feature a notice stands in place of the page. */
  option?: CompanyOptionKey
  /** Without a branch there is nothing to show. */
  needsBranch?: true
  /** Franchisees have no such page. */
  headOfficeOnly?: true
  /** An address elsewhere in the application that stands for the page. */
  redirectTo?: string
}

/** Loads the module whose default export is the page. */
type Load<Props> = () => Promise<{ default: (props: Props) => ReactNode }>

export type OfficeTab = TabBase &
  ({ load?: Load<object>; props?: undefined } | { load?: Load<never>; props: (place: TabPlace) => object })

/** For a page with properties: they are checked against what the page asks for. */
function withProps<Props extends object>(
  tab: TabBase & {
    props: (place: TabPlace) => Props
    load?: Load<Props>
  },
): OfficeTab {
  return tab
}

const STORE = ['branch'] as const
const HEAD_OFFICE = ['customer'] as const
const CONSOLE = ['admin'] as const
const COMPANY = ['branch', 'customer'] as const
const ABOVE_BRANCHES = ['customer', 'admin'] as const
const EVERYWHERE = ['branch', 'customer', 'admin'] as const

const ofBranch = ({ branchId = '' }: TabPlace) => ({ branchId })
const module = ({ tab }: TabPlace) => ({ module: tab })

const appOperations = (section: string, title: string) =>
  withProps({ key: `app-ops-${section}`, title, portals: HEAD_OFFICE, props: () => ({ section }) })

const patronApp = (key: string, title: string, section = key) =>
  withProps({ key: `patron-app-${key}`, title, portals: CONSOLE, props: () => ({ section }) })

/**
 * Every page of the back office. A row gets its `load` together with its page; until then menus, cards and the palette
 * leave it out, and its address shows a notice. Keys that share one `load` function keep their page open when the user
 * goes from one to the other.
 */
export const OFFICE_TABS: readonly OfficeTab[] = [
  // Selling
  {
    key: 'pos',
    title: 'Point of Sale',
    portals: STORE,
    load: () => import('../store/TerminalSalesNotice'),
  },
  { key: 'quotes', title: 'Quotes', portals: COMPANY },
  { key: 'sales-orders', title: 'Sales Orders', portals: COMPANY },
  { key: 'picking-slips', title: 'Picking Slips', portals: COMPANY, option: 'docs.picking_slips' },
  { key: 'delivery-notes', title: 'Delivery Notes', portals: COMPANY },
  withProps({ key: 'sales-invoices', title: 'Invoices', portals: COMPANY, props: module }),
  withProps({ key: 'credit-notes', title: 'Credit Notes', portals: COMPANY, props: module }),
  withProps({ key: 'debtors', title: 'Debtors', portals: COMPANY, props: module }),
  { key: 'deliveries', title: 'Open Orders', portals: STORE },
  { key: 'platform-orders', title: 'Online Orders', portals: STORE },
  { key: 'reservations', title: 'Reservations', portals: STORE },
  { key: 'cashup', title: 'Cash Up', portals: STORE },
  withProps({
    key: 'day-end',
    title: 'Day-End Wizard',
    portals: STORE,
    props: ({ query }) => ({ initialTradingDate: query.get('date') ?? undefined }),
  }),

  // Buying and stock
  { key: 'purchase-orders', title: 'Purchase Orders', portals: COMPANY },
  { key: 'grv', title: 'Receive / GRV', portals: COMPANY },
  { key: 'supplier-returns', title: 'Supplier Returns', portals: COMPANY },
  withProps({ key: 'creditors', title: 'Creditors', portals: COMPANY, props: module }),
  { key: 'po-suggestions', title: 'PO Suggestions', portals: HEAD_OFFICE },
  { key: 'stock', title: 'Stock', portals: COMPANY },
  { key: 'serial-lookup', title: 'Serial Lookup', portals: COMPANY },
  { key: 'fc-batches', title: 'Batches & Expiry', portals: STORE, option: 'trace.batch_tracking' },
  { key: 'stock-points', title: 'Stock Points', portals: STORE },
  { key: 'stock-locations', title: 'Stock Locations', portals: STORE },
  { key: 'stock-distribution', title: 'Stock Distribution', portals: COMPANY },
  { key: 'transfers', title: 'Transfers', portals: COMPANY },
  { key: 'stocktakes', title: 'Counts', portals: COMPANY },
  { key: 'variance', title: 'Variance', portals: STORE },
  { key: 'stock-issues', title: 'Stock Issues', portals: COMPANY },
  { key: 'waste', title: 'Waste', portals: STORE },
  { key: 'prep-sheets', title: 'Prep Sheets', portals: STORE },
  { key: 'reorder-levels', title: 'Reorder Levels', portals: STORE },
  { key: 'commissary', title: 'Commissary', portals: HEAD_OFFICE },

  // Catalogue
  { key: 'products', title: 'Products', portals: COMPANY },
  { key: 'product-groups', title: 'Stock Groups', portals: HEAD_OFFICE },
  { key: 'price-levels', title: 'Price Levels', portals: HEAD_OFFICE },
  { key: 'scheduled-prices', title: 'Scheduled Prices', portals: HEAD_OFFICE },
  { key: 'batch-updates', title: 'Batch Updates', portals: STORE },
  { key: 'labels', title: 'Labels', portals: COMPANY },
  { key: 'barcode-capture', title: 'Capture Barcodes', portals: COMPANY },
  { key: 'barcode-coverage', title: 'Barcode Coverage', portals: COMPANY },
  { key: 'import', title: 'Import CSV', portals: COMPANY },
  { key: 'csv-import', title: 'Import Module', portals: COMPANY },
  { key: 'import-module', title: 'Import Module', portals: COMPANY },
  { key: 'production', title: 'Recipe Builder (View)', portals: STORE },
  { key: 'production', title: 'Recipe Builder', portals: HEAD_OFFICE },
  { key: 'modifiers', title: 'Modifiers', portals: COMPANY },
  { key: 'combos', title: 'Combos', portals: COMPANY },
  { key: 'set-menus', title: 'Set Menus', portals: COMPANY },
  { key: 'meal-types', title: 'Meal Types', portals: COMPANY },
  { key: 'availability', title: 'Availability', portals: COMPANY },
  { key: 'vouchers', title: 'Vouchers', portals: COMPANY },
  { key: 'empties', title: 'Empties Counter', portals: COMPANY },
  { key: 'deposit-items', title: 'Deposit Items', portals: HEAD_OFFICE },
  { key: 'promotions', title: 'Promotions', portals: COMPANY },

  // Patrons and clients
  { key: 'loyalty', title: 'Patrons', portals: STORE },
  { key: 'clients', title: 'Clients', portals: STORE },
  { key: 'accounts', title: 'Patron Accounts', portals: HEAD_OFFICE },

  // The shop and its people
  { key: 'attendance', title: 'Attendance', portals: COMPANY },
  { key: 'checklists', title: 'Shift Checklists', portals: STORE },
  { key: 'waiter-performance', title: 'Waiter Performance', portals: STORE },
  { key: 'sales-reps', title: 'Sales Reps', portals: STORE },
  { key: 'commissions', title: 'Commissions', portals: STORE },
  { key: 'trading-schedule', title: 'Trading Schedule', portals: COMPANY },
  { key: 'hr', title: 'HR & Payroll', portals: STORE },
  { key: 'security-log', title: 'Security Log', portals: STORE },
  { key: 'admin-audit', title: 'Admin Audit Log', portals: STORE },
  { key: 'rls-diagnostics', title: 'RLS Diagnostics', portals: STORE },
  { key: 'sharing-governance', title: 'Governance', portals: COMPANY },
  { key: 'module-visibility', title: 'Module Visibility', portals: COMPANY },

  // Figures
  { key: 'finance', title: 'Finance', portals: COMPANY },
  withProps({
    key: 'finance',
    title: 'Finance',
    portals: CONSOLE,
    props: ({ tab }) => ({ activeTab: tab }),
  }),
  withProps({
    key: 'reports',
    title: 'Reports',
    portals: COMPANY,
    props: ({ branchId }) => ({ fixedBranchId: branchId }),
  }),

  // Firearms dealers
  { key: 'fc-settings', title: 'Dealer Settings', portals: STORE, option: 'compliance.firearms' },
  { key: 'fc-stock', title: 'Firearms Stock', portals: STORE, option: 'compliance.firearms' },
  { key: 'fc-registers', title: 'Registers', portals: STORE, option: 'compliance.firearms' },
  { key: 'fc-returns', title: 'SAPS Returns', portals: STORE, option: 'compliance.firearms' },

  // Setting up a branch
  { key: 'branch-settings', title: 'Branch Details', portals: STORE },
  { key: 'app-settings', title: 'App Settings', portals: STORE },
  withProps({ key: 'printers', title: 'Printers', portals: STORE, needsBranch: true, props: ofBranch }),
  withProps({ key: 'print-queue', title: 'Print Queue', portals: STORE, needsBranch: true, props: ofBranch }),
  withProps({
    key: 'pos-layout',
    title: 'POS Screen Layout',
    portals: STORE,
    needsBranch: true,
    props: ofBranch,
  }),
  { key: 'menu-visibility', title: 'POS Menu Visibility', portals: STORE },
  withProps({
    key: 'table-layout',
    title: 'Table Layout',
    portals: STORE,
    needsBranch: true,
    props: ofBranch,
  }),
  { key: 'kitchen-stations', title: 'KDS Stations', portals: STORE, redirectTo: '/kitchen?tab=stations' },
  { key: 'customer-display', title: 'Customer Display', portals: STORE },
  { key: 'document-layouts', title: 'Document Layouts', portals: COMPANY },
  { key: 'woocommerce', title: 'Online Store', portals: STORE },

  // Running a franchise
  { key: 'branches', title: 'Stores', portals: ABOVE_BRANCHES },
  { key: 'franchisees', title: 'Franchisees', portals: HEAD_OFFICE, headOfficeOnly: true },
  { key: 'pricing', title: 'Pricing', portals: HEAD_OFFICE },
  { key: 'recipes', title: 'Recipe Governance', portals: HEAD_OFFICE },
  { key: 'menus', title: 'Menus', portals: HEAD_OFFICE },
  { key: 'menu-distribution', title: 'Menus', portals: HEAD_OFFICE },
  { key: 'compliance', title: 'Compliance', portals: HEAD_OFFICE },
  { key: 'requests', title: 'Requests', portals: HEAD_OFFICE },
  { key: 'approvals', title: 'Approvals', portals: ABOVE_BRANCHES },
  withProps({
    key: 'onboard-branch',
    title: 'Add Store',
    portals: HEAD_OFFICE,
    props: ({ openTab }) => ({
      onComplete: () => openTab('branches'),
      onCancel: () => openTab('overview'),
    }),
  }),
  { key: 'permission-templates', title: 'Permission Templates', portals: HEAD_OFFICE },
  { key: 'my-subscription', title: 'My Subscription', portals: HEAD_OFFICE },
  { key: 'demo-system', title: 'Demo System', portals: ABOVE_BRANCHES },
  {
    key: 'terminals',
    title: 'Terminals',
    portals: COMPANY,
    load: () => import('../terminals/TerminalsManagement'),
  },
  { key: 'terminals', title: 'Terminals', portals: CONSOLE },

  // Everybody's
  { key: 'users', title: 'Users', portals: EVERYWHERE },
  { key: 'settings', title: 'Settings', portals: EVERYWHERE },
  { key: 'backups', title: 'Backup & Restore', portals: EVERYWHERE },
  { key: 'academy', title: 'Learning Academy', portals: EVERYWHERE },
  { key: 'offline-pos-review', title: 'Offline POS Review', portals: EVERYWHERE },
  { key: 'terminal-activity-reports', title: 'Terminal Activity Reports', portals: EVERYWHERE },

  // The members' app, for the company
  appOperations('overview', 'Overview & Readiness'),
  appOperations('patrons', 'Patrons (360)'),
  appOperations('orders', 'App Orders'),
  appOperations('wallets', 'Wallets & Top-ups'),
  appOperations('ledger', 'Wallet Ledger'),
  appOperations('reports', 'Reports'),
  appOperations('community', 'Community'),
  appOperations('notifications', 'Notifications'),
  appOperations('support', 'Member Help'),
  appOperations('settlement', 'Settlement'),
  appOperations('audit', 'Audit'),
  appOperations('settings', 'App Settings'),
  appOperations('branches', 'Branch Readiness'),

  // The operator's clients and income
  { key: 'customers', title: 'All Clients', portals: CONSOLE },
  { key: 'tree', title: 'Client Tree', portals: CONSOLE },
  withProps({
    key: 'onboard-client',
    title: 'Add Client',
    portals: CONSOLE,
    props: ({ openTab }) => ({
      onComplete: () => openTab('customers'),
      onCancel: () => openTab('analytics'),
    }),
  }),
  { key: 'marketing-crm', title: 'Marketing & CRM', portals: CONSOLE },
  { key: 'web-analytics', title: 'Website Analytics', portals: CONSOLE },
  { key: 'billing', title: 'Subscriptions', portals: CONSOLE },
  { key: 'revenue', title: 'Revenue', portals: CONSOLE },
  { key: 'upsell', title: 'Upsell Engine', portals: CONSOLE },
  { key: 'platform-bi', title: 'Platform BI', portals: CONSOLE },
  { key: 'reports', title: 'Analytics', portals: CONSOLE },
  { key: 'integration', title: 'TQ Online Sync', portals: CONSOLE },
  { key: 'delivery-platforms', title: 'Delivery Platforms', portals: CONSOLE },

  // The members' app, for the operator
  patronApp('management', 'App Management', 'overview'),
  patronApp('settings', 'Customer App Settings'),
  patronApp('orders', 'Orders Monitor'),
  patronApp('wallets', 'Wallets & Top-ups'),
  patronApp('notifications', 'Push Notifications'),
  patronApp('rollout', 'Rollout Readiness'),

  // Running the platform
  { key: 'admin-hub', title: 'Admin Dashboard', portals: CONSOLE },
  { key: 'admin-users-hub', title: 'Users', portals: CONSOLE },
  { key: 'user-directory', title: 'User Directory', portals: CONSOLE },
  { key: 'offline-terminals', title: 'Offline Terminals', portals: CONSOLE },
  { key: 'terminal-versions', title: 'Terminal Versions', portals: CONSOLE },
  { key: 'terminal-monitor', title: 'Terminal Monitor', portals: CONSOLE },
  { key: 'desktop-releases', title: 'Desktop Releases', portals: CONSOLE },
  { key: 'sync-log', title: 'Sync Log', portals: CONSOLE },
  { key: 'system-health', title: 'System Health', portals: CONSOLE },
  { key: 'performance', title: 'Performance', portals: CONSOLE },
  { key: 'cloud-usage', title: 'Cloud Usage', portals: CONSOLE },
  { key: 'errors', title: 'Error Log', portals: CONSOLE },
  { key: 'events', title: 'Events', portals: CONSOLE },
  { key: 'security-hub', title: 'Security', portals: CONSOLE },
  { key: 'security', title: 'Security Watchdog', portals: CONSOLE },
  { key: 'vault', title: 'Credential Vault', portals: CONSOLE },
  { key: 'popia', title: 'POPIA Compliance', portals: CONSOLE },
  { key: 'demo-hub', title: 'Demo & Testing', portals: CONSOLE },
  { key: 'demo-seed-audit', title: 'Demo Runs', portals: CONSOLE },
  { key: 'robot', title: 'Robot Test', portals: CONSOLE },
  { key: 'tester', title: 'AI Tester', portals: CONSOLE },
  { key: 'audits-hub', title: 'Audits', portals: CONSOLE },
  { key: 'email-audit-gaps', title: 'Email Audit Gaps', portals: CONSOLE },
  { key: 'onboarding-audit', title: 'Onboarding Audit', portals: CONSOLE },
  { key: 'academy-admin', title: 'Academy Admin', portals: CONSOLE },
  { key: 'communications', title: 'Broadcast Notifications', portals: CONSOLE },

  // Helping the companies
  { key: 'support', title: 'Tickets', portals: CONSOLE },
  { key: 'email-inbox', title: 'Email Inbox', portals: CONSOLE },
  { key: 'chat', title: 'Live Chat', portals: CONSOLE },
  { key: 'live-sessions', title: 'Live Sessions', portals: CONSOLE },
  { key: 'zippie-help', title: 'Zippi Help', portals: CONSOLE },
  { key: 'agents', title: 'Agents', portals: CONSOLE },
]

/** The keys at which a portal shows its command centre. */
const COMMAND_CENTRES: Record<PortalKind, readonly string[]> = {
  branch: ['overview'],
  customer: ['overview', 'analytics'],
  admin: ['analytics', 'overview'],
}

const byPortal = (portal: PortalKind) =>
  new Map(OFFICE_TABS.filter(({ portals }) => portals.includes(portal)).map((tab) => [tab.key, tab]))

const TABS_OF: Record<PortalKind, ReadonlyMap<string, OfficeTab>> = {
  branch: byPortal('branch'),
  customer: byPortal('customer'),
  admin: byPortal('admin'),
}

export const findTab = (portal: PortalKind, key: string): OfficeTab | undefined => TABS_OF[portal].get(key)

export const isCommandCentre = (portal: PortalKind, key: string): boolean =>
  COMMAND_CENTRES[portal].includes(key)

export const isBuilt = ({ load, redirectTo }: OfficeTab): boolean =>
  load !== undefined || (redirectTo !== undefined && hasPage(redirectTo.split('?')[0]!))

/** Whether a link of the back office leads to a page. */
export function hasOfficePage(portal: PortalKind, path: string, isFranchisee = false): boolean {
  const [pathname, query] = path.split('?')
  if (pathname !== '/dashboard') return hasPage(pathname!)
  const key = new URLSearchParams(query).get('tab')
  if (!key || isCommandCentre(portal, key)) return true
  const tab = findTab(portal, key)
  return tab !== undefined && isBuilt(tab) && !(isFranchisee && tab.headOfficeOnly)
}
