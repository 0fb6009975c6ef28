/** What the academy should explain. An article is written from its facts alone, so they have to be true and enough. */
export interface MissingArticle {
  slug: string
  title: string
  /** The name of its category; where it is gone, the article comes into the first one. */
  category: string
  levels: string[]
  facts: string
}

const STORES = ['global', 'customer', 'branch']
const OPERATORS = ['global']

export const MISSING_ARTICLES: MissingArticle[] = [
  {
    slug: 'combos',
    title: 'Selling combos',
    category: 'Products and prices',
    levels: STORES,
    facts: `The page is **Combos** in the back office. A combo is a deal of several products, such as a burger, chips and a drink, at a price
      of its own. At the till the waiter touches the combo and chooses what belongs to it.`,
  },
  {
    slug: 'price-levels',
    title: 'Price levels for regular customers',
    category: 'Products and prices',
    levels: ['global', 'customer'],
    facts: `The page is **Price Levels** at head office. A level holds prices of its own, and tills use them by themselves when a customer of
      that level is chosen. A product without a price in the level keeps its usual one. Prices for a later day are entered under
      **Scheduled Prices** and come into force by themselves.`,
  },
  {
    slug: 'menu-from-a-photo',
    title: 'Importing a menu from a photo',
    category: 'Products and prices',
    levels: STORES,
    facts: `On the page **Products**, the tab **Menu Import** reads the photo or PDF of a printed menu, of up to 10 MB. It lists departments,
      products with prices, and choices. Lines that could not be read for sure carry the word Uncertain. Nothing is written before
      somebody has checked the list and presses Import. Prices include VAT.`,
  },
  {
    slug: 'purchase-orders',
    title: 'Ordering from suppliers',
    category: 'Stock',
    levels: STORES,
    facts: `The page is **Purchase Orders**. An order names a supplier, a store and products with quantities. When the goods come, they are
      received under **Receive / GRV** against that order, which then shows what is still to come. **Reorder Levels** holds how much of
      each product should lie on the shelf.`,
  },
  {
    slug: 'reservations',
    title: 'Taking reservations',
    category: 'Tables and kitchen',
    levels: STORES,
    facts: `The page is **Reservations**. A booking has a name, a date, a time, the number of guests, and a table in words. It doesn't block the
      table at the tills.`,
  },
  {
    slug: 'backup-and-restore',
    title: 'Backup & Restore',
    category: 'Running your company',
    levels: STORES,
    facts: `The page is **Backup & Restore**. A backup is made in the background while the shop goes on selling. It holds the whole company, one
      store or one terminal. A restore overwrites what was set up since, and brings back records only where they are missing: sales that were
      made since the backup stay. Passwords, codes, rights and devices are never restored.`,
  },
  {
    slug: 'reaching-clients',
    title: 'Reaching clients: Marketing & CRM',
    category: 'Looking after the academy',
    levels: OPERATORS,
    facts: `The page **Marketing & CRM** is for the platform's operators. It lists new clients by how long ago they joined, all clients, and who is
      online right now. Marked clients are reached by e-mail or by an announcement in the application. E-mails with news only go to those
      who have agreed to product updates. Its templates are mails that go out by themselves at 09:00 on a day of a client's trial.`,
  },
  {
    slug: 'who-is-online',
    title: 'Who is online right now',
    category: 'Looking after the academy',
    levels: OPERATORS,
    facts: `On the page **Marketing & CRM**, the tab **Live Now** shows operators who has the back office open at this moment. A message to one of
      these people appears on their screen at once, and is kept nowhere.`,
  },
]
