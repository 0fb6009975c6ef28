import { backendClient } from '@/core/backendClient'
import type { PortalScope } from '@/core/portal/portalScope'
import type { Row } from '@/core/writes'

export type Article = Row<'academy_articles'>
export type Category = Row<'academy_categories'>

interface Academy {
  categories: Category[]
  articles: Article[]
}

async function loadAcademy(): Promise<Academy> {
  const [categories, articles] = await Promise.all([
    backendClient.from('academy_categories').select().order('sort_order').order('name').throwOnError(),
    backendClient
      .from('academy_articles')
      .select()
      .eq('is_published', true)
      .order('sort_order')
      .order('title')
      .throwOnError(),
  ])
  return { categories: categories.data, articles: articles.data }
}

export const academyQuery = { queryKey: ['academy_articles', 'published'], queryFn: loadAcademy }

/** The articles that somebody has read. */
export const progressQuery = (userId: string | undefined) => ({
  queryKey: ['academy_progress', userId],
  async queryFn(): Promise<ReadonlySet<string>> {
    if (!userId) return new Set()
    const { data } = await backendClient
      .from('academy_progress')
      .select('article_id')
      .eq('user_id', userId)
      .eq('completed', true)
      .throwOnError()
    return new Set(data.map((row) => row.article_id))
  },
})

export const markArticleComplete = (userId: string | undefined) => async (article_id: string) => {
  if (!userId) return
  await backendClient
    .from('academy_progress')
    .upsert(
      { user_id: userId, article_id, completed: true, completed_at: new Date().toISOString() },
      { onConflict: 'user_id,article_id' },
    )
    .throwOnError()
}

/** Franchisees read what the head office reads. */
const levelOf = (type: PortalScope['type']): string => (type === 'franchisee' ? 'customer' : type)

export function visibleAt(type: PortalScope['type'], { categories, articles }: Academy): Academy {
  const isVisible = ({ portal_levels }: Category | Article) => portal_levels.includes(levelOf(type))
  return { categories: categories.filter(isVisible), articles: articles.filter(isVisible) }
}

export interface Search {
  text: string
  type: string
  categoryId: string | null
}

export const findArticles = (articles: readonly Article[], { text, type, categoryId }: Search): Article[] => {
  const wanted = text.toLowerCase()
  const holds = (text: string | null) => Boolean(text?.toLowerCase().includes(wanted))
  return articles.filter(
    (article) =>
      (!categoryId || article.category_id === categoryId) &&
      (type === 'all' || article.article_type === type) &&
      (!wanted || holds(article.title) || holds(article.summary) || article.tags.some(holds)),
  )
}

export interface Progress {
  done: number
  total: number
  percent: number
}

export function progressOf(articles: readonly Article[], completed: ReadonlySet<string>): Progress {
  const total = articles.length
  const done = articles.filter(({ id }) => completed.has(id)).length
  return { done, total, percent: total === 0 ? 0 : Math.round((done / total) * 100) }
}

const MOST_RELATED = 4

export const relatedTo = (article: Article, articles: readonly Article[]): Article[] =>
  articles
    .filter(({ id, category_id }) => category_id === article.category_id && id !== article.id)
    .slice(0, MOST_RELATED)
