import { serverFunction } from '../runtime/define'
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

interface Article {
  id: string
  title: string
  slug: string
  content: string | null
  total: number
}

interface Rewritten extends Article {
  written: Written | null
}

const picturesIn = (text: string): string[] => text.match(/!\[[^\]]*\]\([^)]+\)/g) ?? []

/** Rewrites the articles that stand, a few with each call. What an article says now is all that the model knows of its matter. */
export default serverFunction({
  ...REFRESH,
  async ask({ input, read, setting }): Promise<Rewritten[]> {
    const model = writerOf(setting)
    const articles = await read<Article>(
      `select id, title, slug, content, (select count(*)::integer from academy_articles) as total
       from academy_articles order by id limit $1 offset $2`,
      [input.batch_size, input.offset],
    )
    return Promise.all(
      articles.map(async (article) => {
        const facts = article.content?.trim()
        return { ...article, written: facts ? await writeArticle(model, article.title, facts) : null }
      }),
    )
  },
  async run(call): Promise<RefreshReply> {
    const articles = call.answer as Rewritten[]
    const results: RefreshResult[] = []
    for (const { id, title, slug, content, written } of articles) {
      const status = async (): Promise<RefreshResult['status']> => {
        if (!content?.trim()) return 'skipped'
        const isWhole = written && picturesIn(content).every((picture) => written.content.includes(picture))
        if (!isWhole) return 'error'
        // Whoever has changed it meanwhile knows better.
        const { rows } = await call.sql.query(
          `update academy_articles set summary = $3, content = $4, read_time_minutes = $5
           where id = $1 and content = $2 returning id`,
          [id, content, written.summary, written.content, minutesToRead(written)],
        )
        return rows.length ? 'ok' : 'skipped'
      }
      results.push({ status: await status(), title, slug })
    }
    const asked = articles.filter(({ written }) => written).length
    return refreshed(call, { total: articles[0]?.total ?? 0, results, asked })
  },
})
