import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { Progress } from '@/ui/figures/Progress'
import { type Article, type Category, progressOf } from './academy'
import { categoryIcon } from './icons'
import { useAcademyPath } from './useAcademyPath'

const CATEGORY_TILE_TINTS = [
  'bg-blue-100 text-blue-700 dark:bg-blue-950 dark:text-blue-300',
  'bg-emerald-100 text-emerald-700 dark:bg-emerald-950 dark:text-emerald-300',
  'bg-orange-100 text-orange-700 dark:bg-orange-950 dark:text-orange-300',
  'bg-purple-100 text-purple-700 dark:bg-purple-950 dark:text-purple-300',
  'bg-rose-100 text-rose-700 dark:bg-rose-950 dark:text-rose-300',
  'bg-cyan-100 text-cyan-700 dark:bg-cyan-950 dark:text-cyan-300',
  'bg-amber-100 text-amber-700 dark:bg-amber-950 dark:text-amber-300',
  'bg-indigo-100 text-indigo-700 dark:bg-indigo-950 dark:text-indigo-300',
  'bg-teal-100 text-teal-700 dark:bg-teal-950 dark:text-teal-300',
  'bg-pink-100 text-pink-700 dark:bg-pink-950 dark:text-pink-300',
  'bg-lime-100 text-lime-700 dark:bg-lime-950 dark:text-lime-300',
  'bg-sky-100 text-sky-700 dark:bg-sky-950 dark:text-sky-300',
]

interface CategoryGridProps {
  categories: readonly Category[]
  articles: readonly Article[]
  completed: ReadonlySet<string>
}

export function CategoryGrid({ categories, articles, completed }: CategoryGridProps) {
  const pathTo = useAcademyPath()
  return (
    <ul className="grid gap-3 sm:grid-cols-2 lg:grid-cols-3">
      {categories.map((category, place) => {
        const Icon = categoryIcon(category)
        const own = articles.filter(({ category_id }) => category_id === category.id)
        const { done, total, percent } = progressOf(own, completed)
        return (
          <li key={category.id}>
            <Link
              to={pathTo('category', category.id)}
              className="focus-ring grid h-full grid-cols-[auto_minmax(0,1fr)] content-start gap-x-3 gap-y-3 rounded-lg border bg-card p-4 shadow-card hover:bg-muted"
            >
              <span
                className={cn(
                  'grid size-10 place-items-center rounded-md',
                  CATEGORY_TILE_TINTS[place % CATEGORY_TILE_TINTS.length],
                )}
              >
                <Icon aria-hidden className="size-5" />
              </span>
              <span className="min-w-0">
                <span className="block font-semibold">{category.name}</span>
                <span className="block truncate text-muted-foreground">{category.description}</span>
              </span>
              <span className="col-span-2 mt-auto grid gap-1.5 text-muted-foreground text-xs tabular-nums">
                <span className="flex justify-between">
                  <span>
                    {done} / {total} done
                  </span>
                  <span>{percent}%</span>
                </span>
                <Progress label={`${category.name}: articles completed`} value={percent} className="h-1" />
              </span>
            </Link>
          </li>
        )
      })}
    </ul>
  )
}
