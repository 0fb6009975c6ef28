import { serverFunction } from '../runtime/define'
import { MISSING_ARTICLES, type MissingArticle } from './missingArticles'
import {
  minutesToRead,
  REFRESH,
  type RefreshReply,
  type RefreshResult,
  refreshed,
  type Written,
  writeArticle,
  writerOf,
} from './refresh'

interface Added extends MissingArticle {
  isThere: boolean
  written: Written | null
}

/** Adds articles for what has none yet, a few with each call. */
export default serverFunction({
  ...REFRESH,
  async ask({ input: { offset, batch_size }, read, setting }): Promise<Added[]> {
    const model = writerOf(setting)
    const wanted = MISSING_ARTICLES.slice(offset, offset + batch_size)
    const found = await read<{ slug: string }>('select slug from academy_articles where slug = any ($1)', [
      wanted.map(({ slug }) => slug),
    ])
    const known = new Set(found.map(({ slug }) => slug))
    return Promise.all(
      wanted.map(async (article) => {
        const isThere = known.has(article.slug)
        const written = isThere ? null : await writeArticle(model, article.title, article.facts)
        return { ...article, isThere, written }
      }),
    )
  },
  async run(call): Promise<RefreshReply> {
    const articles = call.answer as Added[]
    const results: RefreshResult[] = []
    for (const { slug, title, category, levels, isThere, written } of articles) {
      if (written) {
        await call.sql.query(
          `insert into academy_articles (category_id, title, slug, summary, content, portal_levels, read_time_minutes, sort_order)
           select id, $2, $3, $4, $5, $6, $7, (select coalesce(max(sort_order), 0) + 1 from academy_articles)
           from academy_categories where not exists (select from academy_articles where slug = $3)
           order by name = $1 desc, sort_order limit 1`,
          [category, title, slug, written.summary, written.content, levels, minutesToRead(written)],
        )
      }
      results.push({ status: isThere ? 'exists' : written ? 'created' : 'error', title, slug })
    }
    const asked = articles.filter(({ written }) => written).length
    return refreshed(call, { total: MISSING_ARTICLES.length, results, asked })
  },
})
