import type { Sql } from '../db/database'
import { idOf, insertRows } from './rows'

const CATEGORIES: [name: string, icon: string, description: string][] = [
  ['Getting started', 'Rocket', 'From the first sign-in to the first sale'],
  ['Selling', 'ShoppingCart', 'The till, payments and the kitchen'],
  ['Products and stock', 'Package', 'What you sell and what is left of it'],
  ['Running a company', 'Building2', 'People, branches and the books'],
]

interface Article {
  category: string
  slug: string
  title: string
  summary: string
  type?: 'faq'
  content: string
}

const ARTICLES: Article[] = [
  {
    category: 'Getting started',
    slug: 'getting-started',
    title: 'Getting started',
    summary: 'Your first hour, in the order that saves you time.',
    content: `## In your first hour
1. Add the products that you sell most.
2. Give each cashier a code of their own.
3. Open the till and make a sale for practice.

> Nothing that you try in the training store reaches your books.`,
  },
  {
    category: 'Selling',
    slug: 'launching-pos-terminal',
    title: 'Launching a till',
    summary: 'Sign a till in once; after that it opens by itself.',
    content: `## Sign the till in
Enter the **username** and **password** of the till. The back office shows them once, when the till is added.

## Sign yourself in
Enter your code. Every sale carries the name of whoever is signed in.

- The till sells without a network, and sends its sales when the network is back.`,
  },
  {
    category: 'Selling',
    slug: 'kds-setup',
    title: 'Setting up kitchen displays',
    summary: 'One screen for each station, and what goes where.',
    content: `## Stations
Add a station for each place that prepares food or drinks, then choose the station of each product.

- A product without a station shows on every screen.`,
  },
  {
    category: 'Products and stock',
    slug: 'adding-product',
    title: 'Adding a product',
    summary: 'Price, VAT, department, barcode.',
    content: `## What a product needs
| Field | Why |
|---|---|
| Price | With VAT, as your customer pays it |
| VAT type | Brown bread, milk, eggs and maize meal are zero-rated |
| Department | Where the cashier finds it |`,
  },
  {
    category: 'Products and stock',
    slug: 'stocktake-basics',
    title: 'Counting your stock',
    summary: 'Count, compare, correct.',
    content: `## Before you start
Finish deliveries and transfers first, or the count compares with goods that are still on their way.`,
  },
  {
    category: 'Running a company',
    slug: 'managing-permissions',
    title: 'Who may do what',
    summary: 'Roles, permissions and manager codes.',
    content: `## Roles come first
A role opens the pages that belong to a job. Permissions add single actions, such as giving a refund.`,
  },
  {
    category: 'Running a company',
    slug: 'day-end-questions',
    title: 'Questions about the day end',
    summary: 'Forgotten days, wrong counts, late sales.',
    type: 'faq',
    content: `### I forgot to close yesterday
The till asks you about it before the next sale. Close yesterday with yesterday's count.`,
  },
]

export async function seedAcademy(sql: Sql): Promise<void> {
  const categoryIdOf = (name: string) => idOf('academy', name)
  await insertRows(
    sql,
    'academy_categories',
    CATEGORIES.map(([name, icon, description], sort_order) => ({
      id: categoryIdOf(name),
      name,
      icon,
      description,
      sort_order,
    })),
  )
  await insertRows(
    sql,
    'academy_articles',
    ARTICLES.map(({ category, type, ...article }, sort_order) => ({
      ...article,
      category_id: categoryIdOf(category),
      article_type: type ?? 'guide',
      tags: article.slug.split('-'),
      sort_order,
    })),
  )
}
