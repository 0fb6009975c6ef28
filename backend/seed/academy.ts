/*
 * Turns the list of categories and the Markdown files they name into two SQL inserts. The articles
 * are read while the module loads, so a slug without a file already fails the import.
 * `seedAcademy` then sends both inserts as one script, categories first, because each article
 * carries the id of its category.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Sql } from '../db/database'
import { idOf, type Row } from './rows'

interface Category {
  name: string
  icon: string
  description: string
  /**
   * When left out, `academySql` fills in `EVERYBODY`. It does not reach the articles, which take
   * their levels from their own files.
   */
  portal_levels?: string[]
  /** Their files, in the order in which they are listed. */
  articles: string[]
}

/**
 * The order here becomes the sort order. A category's id is made from its name, so a new name also
 * means a new id.
 */
const CATEGORIES: Category[] = [
  {
    name: 'Getting started',
    icon: 'Rocket',
    description: 'From the first sign-in to the first sale',
    articles: ['getting-started', 'navigating-the-back-office', 'getting-help', 'practising', 'new-words'],
  },
  {
    name: 'At the till',
    icon: 'ShoppingCart',
    description: 'Selling, refunds, discounts, and a line that drops',
    articles: [
      'launching-pos-terminal',
      'first-sale',
      'held-orders',
      'discounts',
      'refunds',
      'wrong-payment-type',
      'selling-without-network',
      'members-and-points',
    ],
  },
  {
    name: 'Tables and kitchen',
    icon: 'UtensilsCrossed',
    description: 'Guests, courses, and what the kitchen sees',
    articles: ['serving-tables', 'modifiers', 'kds-kitchen-display'],
  },
  {
    name: 'Cash and day end',
    icon: 'Wallet',
    description: 'The drawer, from the float to the close',
    articles: ['opening-the-drawer', 'paying-from-the-drawer', 'cash-up', 'day-end', 'day-end-questions'],
  },
  {
    name: 'Products and prices',
    icon: 'Package',
    description: 'What you sell, and for how much',
    articles: ['adding-product', 'changing-prices', 'import-csv-products'],
  },
  {
    name: 'Stock',
    icon: 'Truck',
    description: 'Deliveries, counts, transfers and waste',
    articles: ['grv-receiving-stock', 'stocktake-basics', 'stock-transfer', 'recording-waste'],
  },
  {
    name: 'Your people',
    icon: 'Users',
    description: 'Codes, permissions and working hours',
    articles: ['staff-and-pins', 'managing-permissions', 'clocking-in'],
  },
  {
    name: 'Printers and screens',
    icon: 'Monitor',
    description: 'What hangs on the till',
    articles: ['printer-setup', 'your-receipt', 'printing-problems', 'customer-display-setup'],
  },
  {
    name: 'Running your company',
    icon: 'Building2',
    description: 'Figures, books, stores and your plan',
    articles: ['reports-daily-sales', 'vat-and-the-books', 'adding-a-store', 'subscription-and-billing'],
  },
  {
    name: 'Looking after the academy',
    icon: 'BookOpen',
    description: 'For those who write these articles',
    portal_levels: ['global'],
    articles: ['writing-help-articles'],
  },
]

const EVERYBODY = ['global', 'customer', 'branch']
const WORDS_A_MINUTE = 180

const listed = (text: string): string[] => text.split(',').map((each) => each.trim())

/** A file begins with lines such as "title: Making a sale"; after the first empty line comes the text. */
export function readArticle(slug: string): Row & { slug: string; content: string } {
  const text = readFileSync(join(import.meta.dirname, 'academy', `${slug}.md`), 'utf8')
  // The head ends at the first pair of bare line feeds, so a file needs that empty line and must
  // not have Windows line ends.
  const end = text.indexOf('\n\n')
  // The group in the pattern keeps everything after the first colon and space together: "title:
  // Refunds: the basics" gives "title" and "Refunds: the basics". The empty third part is ignored
  // by `fromEntries`.
  const head = Object.fromEntries(
    text
      .slice(0, end)
      .split('\n')
      .map((line) => line.split(/: (.*)/)),
  )
  const content = text.slice(end).trim()
  // A file must have a line for tags, which has no fallback, while type and levels may be missing.
  // Reading time is rounded up, so 181 words count as 2 minutes.
  return {
    id: idOf('academy', slug),
    slug,
    title: head.title,
    summary: head.summary,
    article_type: head.type ?? 'guide',
    tags: listed(head.tags),
    portal_levels: head.levels ? listed(head.levels) : EVERYBODY,
    read_time_minutes: Math.ceil(content.split(/\s+/).length / WORDS_A_MINUTE),
    content,
  }
}

const categoryId = ({ name }: Category) => idOf('academy', name)

export const ACADEMY_ARTICLES = CATEGORIES.flatMap((category) =>
  category.articles.map((slug) => ({ ...readArticle(slug), category_id: categoryId(category) })),
)

/**
 * The columns come from the first row alone: there must be at least one row, and a key that only
 * later rows have would not be inserted. `jsonb_populate_recordset` gives the values the table's
 * own types. The dollar quotes let articles contain apostrophes, but not the text `$academy$`
 * itself.
 */
function insertion(table: string, rows: readonly Row[]): string {
  const columns = Object.keys(rows[0]!).join(', ')
  return `insert into ${table} (${columns})
select ${columns} from jsonb_populate_recordset(null::${table}, $academy$${JSON.stringify(rows)}$academy$);
`
}

/**
 * Articles are numbered through all categories, not afresh in each: the first category has five, 0
 * to 4, so the second one begins at 5.
 */
const academySql = (): string =>
  insertion(
    'academy_categories',
    CATEGORIES.map((category, sort_order) => ({
      id: categoryId(category),
      name: category.name,
      icon: category.icon,
      description: category.description,
      portal_levels: category.portal_levels ?? EVERYBODY,
      sort_order,
    })),
  ) +
  insertion(
    'academy_articles',
    ACADEMY_ARTICLES.map((article, sort_order) => ({ ...article, sort_order })),
  )

export const seedAcademy = (sql: Sql): Promise<unknown> => sql.exec(academySql())
