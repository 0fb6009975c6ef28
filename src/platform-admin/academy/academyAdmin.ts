import type { Article, Category } from '@/backoffice/academy/academy'
import { backendClient } from '@/core/backendClient'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** Published or not. */
export const everyArticle = {
  queryKey: ['academy_articles', 'all'],
  async queryFn(): Promise<Article[]> {
    const { data } = await backendClient
      .from('academy_articles')
      .select()
      .order('sort_order')
      .order('title')
      .throwOnError()
    return data
  },
}

export const everyCategory = {
  queryKey: ['academy_categories', 'all'],
  async queryFn(): Promise<Category[]> {
    const { data } = await backendClient
      .from('academy_categories')
      .select()
      .order('sort_order')
      .order('name')
      .throwOnError()
    return data
  },
}

/** The academy itself keeps both lists under the name of the first. */
export const REFRESH = ['academy_articles', 'academy_categories']

const NUMBER = z.number().check(z.int('Enter a whole number'), z.gte(0, 'Enter 0 or more'))

export const articleSchema = z.object({
  title: z.string().check(z.trim()),
  category_id: z.string(),
  summary: z.string(),
  article_type: z.string(),
  read_time_minutes: NUMBER,
  sort_order: NUMBER,
  video_url: z.string().check(
    z.trim(),
    // The article page shows no other address: it could run there.
    z.regex(/^(https:\/\/.*)?$/i, 'Enter an address that begins with https://'),
  ),
  portal_levels: z.array(z.string()),
  tags: z.array(z.string()),
  is_published: z.boolean(),
  content: z.string(),
})

const LEVELS = ['global', 'customer', 'branch']

export const NEW_ARTICLE = {
  article_type: 'guide',
  portal_levels: LEVELS,
  is_published: true,
  read_time_minutes: 3,
  sort_order: 0,
}

export const categorySchema = z.object({
  name: z.string().check(z.trim()),
  description: z.string(),
  icon: z.string(),
  sort_order: NUMBER,
  portal_levels: z.array(z.string()),
})

export const NEW_CATEGORY = { portal_levels: LEVELS, sort_order: 0, icon: 'BookOpen' }

const slugOf = (title: string): string => title.toLowerCase().replace(/[^a-z0-9]+/g, '-')

/** The slug is made once: folders of screenshots are called after it. */
export const saveAcademyArticle =
  (slug?: string | null) => async (change: RecordChange<z.output<typeof articleSchema>>) => {
    const { title, category_id } = change.values
    if (!title || !category_id) throw new Error('Title and category are required')
    const changes = slug ? change.changes : { ...change.changes, slug: slugOf(title) }
    return saveRow('academy_articles')({ ...change, changes })
  }

export const saveCategory = async (change: RecordChange<z.output<typeof categorySchema>>) => {
  if (!change.values.name) throw new Error('Name is required')
  return saveRow('academy_categories')(change)
}

export const typedTags = (text: string): string[] =>
  text
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean)
