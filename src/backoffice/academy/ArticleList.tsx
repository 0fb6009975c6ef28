import { Check, Clock } from 'lucide-react'
import { Link } from 'react-router'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import type { Article, Category } from './academy'
import { articleIconFor } from './icons'
import { useAcademyPath } from './useAcademyPath'

interface ArticleListProps {
  category?: Category
  articles: readonly Article[]
  completed: ReadonlySet<string>
}

export function ArticleList({ category, articles, completed }: ArticleListProps) {
  const pathTo = useAcademyPath()
  return (
    <div className="grid gap-3">
      {category && (
        <div className="flex flex-wrap items-center gap-x-3">
          <Button asChild variant="ghost" size="sm" className="-ml-3">
            <Link to={pathTo('category', null)}>← All Categories</Link>
          </Button>
          <h2 className="font-semibold">{category.name}</h2>
        </div>
      )}
      {articles.length === 0 ? (
        <p className="rounded-lg border bg-card px-4 py-12 text-center text-muted-foreground">
          No articles found matching your search.
        </p>
      ) : (
        <ul className="grid gap-2">
          {articles.map((article) => (
            <li key={article.id}>
              <ArticleCard
                article={article}
                isCompleted={completed.has(article.id)}
                to={pathTo('article', article.id)}
              />
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

function ArticleCard({ article, isCompleted, to }: { article: Article; isCompleted: boolean; to: string }) {
  const Icon = isCompleted ? Check : articleIconFor(article.slug, article.title)
  return (
    <Link
      to={to}
      className="focus-ring flex items-start gap-3 shadow-card rounded-lg border bg-card p-3 shadow-card hover:bg-muted sm:items-center"
    >
      <span
        className={cn(
          'grid size-10 shrink-0 place-items-center rounded-md',
          isCompleted ? 'bg-success/12 text-success' : 'bg-muted text-muted-foreground',
        )}
      >
        <Icon
          aria-label={isCompleted ? 'Completed' : undefined}
          aria-hidden={!isCompleted}
          className="size-5"
        />
      </span>
      <span className="min-w-0 grow">
        <span className="block font-semibold">{article.title}</span>
        <span className="line-clamp-2 text-muted-foreground">{article.summary}</span>
      </span>
      <span className="flex shrink-0 items-center gap-3 text-muted-foreground text-xs tabular-nums max-sm:flex-col max-sm:items-end max-sm:gap-1">
        <Badge variant="secondary">{article.article_type}</Badge>
        <span className="inline-flex items-center gap-1">
          <Clock aria-hidden className="size-3.5" />
          {article.read_time_minutes} min
        </span>
      </span>
    </Link>
  )
}
