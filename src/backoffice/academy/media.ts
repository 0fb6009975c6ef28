import { keywordText } from './icons'

export interface Picture {
  src: string
  caption: string
}

type Shown = [keywords: readonly string[], name: string, caption: string]

/** Taken by `scripts/academyMedia.ts`, which finds the pages again after they have changed. */
const ACADEMY_SCREENSHOTS: Shown[] = [
  [
    ['first-login', 'navigating', 'getting-started', 'portal-switcher', 'quick-action'],
    'portal-switcher',
    'Portal Switcher — switch between Global, Customer, and Branch portals',
  ],
  [
    ['global-dashboard', 'command-center', 'platform-overview', 'global-admin'],
    'global-dashboard',
    'Global Admin Command Center — platform-wide KPIs and quick actions',
  ],
  [
    ['customer-dashboard', 'franchise-command', 'franchisor', 'customer-admin'],
    'customer-dashboard',
    'Franchise Command Center — revenue, orders, and store performance',
  ],
  [
    ['product', 'category', 'sku', 'barcode', 'import-csv', 'bulk-import', 'adding-product', 'variant'],
    'products-management',
    'Products Management — SKU list with barcode scanner and category tabs',
  ],
  [
    [
      ...['chart-of-account', 'journal', 'finance-overview', 'accounting', 'vat', 'trial-balance', 'budget'],
      ...['petty-cash', 'creditor', 'debtor'],
    ],
    'finance-chart-of-accounts',
    'Finance Module — Chart of Accounts with double-entry accounting',
  ],
  [
    ['user', 'permission', 'role', 'staff', 'creating-user', 'managing-permission'],
    'users-management',
    'Back-Office Users — role assignment and access management',
  ],
  [
    ['terminal', 'multi-terminal', 'terminal-setup', 'terminal-login', 'hardware'],
    'terminals-management',
    'Active Terminals — manage POS terminals across branches',
  ],
  [
    ['pos-terminal', 'terminal-login', 'launching-pos'],
    'pos-terminal-login',
    'POS Terminal Login — secure session required before accessing POS',
  ],
  [
    ['client', 'customer-list', 'onboarding-client', 'add-client'],
    'clients-list',
    'Customers List — client management with the status of each client',
  ],
  [
    ['report', 'analytics', 'sales-report', 'daily-sales', 'revenue-trend'],
    'sales-analytics',
    'Sales Analytics — daily trends, order types, and payment methods',
  ],
  [
    ['academy', 'learning', 'training', 'help-article'],
    'learning-academy',
    'Learning Academy — structured guides with progress tracking',
  ],
  [
    ['sidebar', 'navigation', 'menu-structure'],
    'customer-sidebar-full',
    'Customer Portal Sidebar — full navigation including Stock, Franchise, Finance, and Operations',
  ],
  [
    ['terminal-management', 'add-terminal', 'terminal-credential'],
    'customer-terminals',
    'Terminal Management — add, configure, and launch POS terminals',
  ],
]

const WALKTHROUGH_VIDEOS: Shown[] = [
  [
    ['kds', 'kitchen-display', 'kds-hardware', 'kitchen-station'],
    'kds-setup-walkthrough',
    'KDS Setup Walkthrough',
  ],
  [
    ['terminal-login', 'terminal-setup', 'launching-pos', 'pos-terminal', 'terminal-auth'],
    'pos-login-walkthrough',
    'POS Terminal Login Walkthrough',
  ],
  [
    ['adding-product', 'product-management', 'category-manage', 'creating-product', 'product-sku'],
    'product-management-walkthrough',
    'Product Management Walkthrough',
  ],
]

const MOST_SCREENSHOTS = 3

const matching = (rows: readonly Shown[], slug: string | null, title: string) => {
  const text = keywordText(slug, title)
  return rows.filter(([keywords]) => keywords.some((keyword) => text.includes(keyword)))
}

export const screenshotsFor = (slug: string | null, title: string): Picture[] =>
  matching(ACADEMY_SCREENSHOTS, slug, title)
    .slice(0, MOST_SCREENSHOTS)
    .map(([, name, caption]) => ({ src: `/academy/${name}.png`, caption }))

export function walkthroughVideoFor(slug: string | null, title: string) {
  const [first] = matching(WALKTHROUGH_VIDEOS, slug, title)
  return first && { src: `/videos/${first[1]}.mp4`, title: first[2] }
}

/** The page of a video as a frame shows it. Any other kind of address could run in our own page. */
export function videoFrame(address: string | null): string | null {
  if (!address || !URL.canParse(address) || new URL(address).protocol !== 'https:') return null
  return address.replace('watch?v=', 'embed/')
}
