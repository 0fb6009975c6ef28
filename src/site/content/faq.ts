/**
 * Holds the questions and answers about the product in one list that serves two readers. A visitor
 * sees the question with its answer, while the assistant also has a string of everyday terms to go
 * by. Because both take the answer from the same entry, a changed fact such as the 14 days of the
 * trial needs one edit. The terms are separated by commas and may be phrases, and they overlap
 * between entries: 'credit' belongs to customer accounts, 'credit card' to the free trial. A new
 * term should be compared with those of the other entries first.
 */
export interface FaqItem {
  /**
   * Phrased as a visitor would ask it, and needed beside the answer, since several answers open
   * with a bare 'Yes.'
   */
  q: string
  /**
   * Plain text without markup, as it is both shown and used for replies. Figures in it have to
   * agree with each other: a case of 24 is four packs of six.
   */
  a: string
  /** What visitors say for it. Only the assistant reads this. */
  words: string
}

/** Plain data: the public page shows it, and the assistant answers from it. */
export const FAQ_ITEMS: FaqItem[] = [
  {
    q: 'What types of businesses does Tillora support?',
    a: 'Restaurants, quick service outlets, coffee shops, bakeries, butcheries, retail stores and franchise groups. It runs a single outlet as well as a chain of hundreds of locations.',
    words:
      'what is tillora, kind type business company for me, restaurant, coffee shop, cafe, bakery, butchery, butcher, bar, takeaway, grocery, retail, small, big',
  },
  {
    q: 'How do Customer Accounts work?',
    a: 'You open a credit account for a patron and charge sales to it at the till. Each charge posts its journal entry by itself: debit receivables, credit revenue. Statements, the allocation of payments and 30/60/90-day ageing are included.',
    words: 'customer patron client account, buy on account, credit, tab, owe, debtor, statement',
  },
  {
    q: 'Does Tillora include a full finance module?',
    a: 'Yes. It keeps double-entry books with a South African chart of accounts, and the till posts to them. VAT returns, debtors, creditors, bank reconciliation and financial statements come from the same books.',
    words:
      'accounting, bookkeeping, books, vat return, ledger, finance, bank reconciliation, financial statements, accountant',
  },
  {
    q: 'Can I manage multiple branches from one place?',
    a: 'Yes. One command centre holds the products, prices, stock and staff of all your branches. Each branch can still have prices of its own.',
    words: 'several, two, three, more shops, stores, branches, locations, outlets',
  },
  {
    q: 'How does the cascading inventory system work?',
    a: 'Goods are kept as parent and child units. A case of 24 holds four six-packs; when you sell a single unit, the right quantity is taken from the pack and the case above it.',
    words: 'stock, stock control, track stock, inventory, case, pack, unit, stocktake',
  },
  {
    q: 'Does Tillora work offline?',
    a: 'Yes. Terminals keep selling without internet. Sales are sent to the back office as soon as the connection returns.',
    words:
      'without internet, internet down, offline, load shedding, eskom, power, connection, network, wifi, line drops',
  },
  {
    q: 'Is there a kitchen display system?',
    a: 'Yes. Orders go to the kitchen screens of the right station, with course firing and prep tracking. Finished orders are cleared with a tap or a bump bar.',
    words: 'kds, kitchen display, kitchen screen, kitchen orders, station',
  },
  {
    q: 'Is there a free trial?',
    a: 'Yes. Every plan starts with a 14-day free trial with full access. You need no card for it.',
    words: 'first, test, trial, free trial, how long, days, credit card, sign up, register, demo',
  },
  {
    q: 'How does franchise management work?',
    a: 'Franchisors lock recipes, approve prices and decide which menus are published. Compliance scores and the tracking of royalties show how each store is doing.',
    words: 'franchise, franchisee, franchisor, royalties, head office',
  },
]
