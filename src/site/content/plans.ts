/** What the price list doesn't say about a plan, by its slug. */
export const PLAN_BULLETS: Partial<Record<string, string[]>> = {
  free: ['1 store, 1 terminal', '2 users', 'Basic POS & dashboard'],
  starter: ['1 store, 2 terminals', '5 users', 'Full POS, basic stock & loyalty'],
  build: [
    '3 stores, 3 terminals/store',
    '15 users',
    'Stock, recipes, customer accounts',
    'CRM, loyalty & reservations',
  ],
  enterprise: [
    'Unlimited stores, 5 terminals/store',
    '30 users',
    'Full finance module',
    'KDS, commissary, API access',
  ],
  franchisor: [
    'Unlimited everything',
    'Full platform access',
    'Franchise governance & royalties',
    'White-label & SLA support',
  ],
}

/**
 * The plans that can be started without talking to anybody share this address, and so does the
 * fallback in actionOf.
 */
const SIGN_UP = '/auth?mode=signup'
/**
 * The leading slash makes the link work from other pages too: a bare #contact would look for the
 * section on the page that is open.
 */
const CONTACT = '/#contact'

/**
 * Partial makes a lookup possibly undefined, so the compiler insists on the fallback in actionOf.
 */
const PLAN_ACTIONS: Partial<Record<string, { label: string; href: string }>> = {
  free: { label: 'Start Free', href: SIGN_UP },
  starter: { label: 'Start Trial', href: SIGN_UP },
  build: { label: 'Start Trial', href: SIGN_UP },
  enterprise: { label: 'Book a Demo', href: CONTACT },
  franchisor: { label: 'Request Quote', href: CONTACT },
}

/**
 * Gives a button for a plan this module doesn't know as well: a null slug or one without an entry
 * gets "Get Started" and the sign-up address. For example, 'enterprise' gives "Book a Demo", which
 * leads to the contact section.
 */
export const actionOf = (slug: string | null) =>
  PLAN_ACTIONS[slug ?? ''] ?? { label: 'Get Started', href: SIGN_UP }

/**
 * A slug, as in the keys of PLAN_ACTIONS, and not the column name 'Build': a comparison with the
 * capitalised name would fail.
 */
export const MOST_POPULAR = 'build'

/**
 * The position here gives a matrix cell its plan. A new column needs a cell at the same index in
 * each feature row, and the compiler won't miss it, since Cell[] has no fixed length.
 */
export const PLAN_COLUMN_NAMES = ['Free', 'Starter', 'Build', 'Enterprise', 'Franchisor']

/**
 * A string is for what yes or no can't say, such as a number of terminals or 'Basic'. Code that
 * draws a cell has to tell true from a text, as both are truthy.
 */
type Cell = boolean | string

/**
 * With the short names a row reads like the table itself: [N, N, N, Y, Y] means from Enterprise
 * on, and [N, 'Basic', Y, Y, Y] means none in Free and a reduced form in Starter.
 */
const Y = true
const N = false

/** A feature's cells follow the order of the columns. */
export const PLAN_COMPARISON_MATRIX: { category: string; features: { label: string; plans: Cell[] }[] }[] = [
  {
    category: 'POS & Sales',
    features: [
      { label: 'POS Terminal', plans: ['1', '2', '✔', '✔', '✔'] },
      { label: 'Multi-Payment', plans: [Y, Y, Y, Y, Y] },
      { label: 'Charge to Account', plans: [N, N, Y, Y, Y] },
      { label: 'Table Management', plans: [N, N, Y, Y, Y] },
      { label: 'Split Bills & Tabs', plans: [N, Y, Y, Y, Y] },
      { label: 'Kitchen Display (KDS)', plans: [N, N, N, Y, Y] },
      { label: 'Course Firing', plans: [N, N, Y, Y, Y] },
    ],
  },
  {
    category: 'Customer Accounts',
    features: [
      { label: 'Patron Credit Accounts', plans: [N, N, Y, Y, Y] },
      { label: 'PDF Statements', plans: [N, N, Y, Y, Y] },
      { label: 'Payment Allocation', plans: [N, N, Y, Y, Y] },
      { label: 'Debtors Ageing (30/60/90)', plans: [N, N, N, Y, Y] },
    ],
  },
  {
    category: 'Inventory',
    features: [
      { label: 'Stock Management', plans: [N, 'Basic', Y, Y, Y] },
      { label: 'GRV & Receiving', plans: [N, N, Y, Y, Y] },
      { label: 'Inter-Branch Transfers', plans: [N, N, Y, Y, Y] },
      { label: 'Commissary', plans: [N, N, N, Y, Y] },
    ],
  },
  {
    category: 'Finance',
    features: [
      { label: 'Basic Reports', plans: [Y, Y, Y, Y, Y] },
      { label: 'Full GL / VAT / Bank', plans: [N, N, N, Y, Y] },
      { label: 'Auto POS→GL Posting', plans: [N, N, N, Y, Y] },
      { label: 'AR GL Integration', plans: [N, N, Y, Y, Y] },
    ],
  },
  {
    category: 'Franchise & Governance',
    features: [
      { label: 'Multi-Store', plans: [N, N, Y, Y, Y] },
      { label: 'Price Lock', plans: [N, N, N, N, Y] },
      { label: 'Compliance Scoring', plans: [N, N, N, N, Y] },
      { label: 'Royalty Engine', plans: [N, N, N, N, Y] },
    ],
  },
]
