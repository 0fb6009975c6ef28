import { count } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import type { RecipeWorkbookData } from './recipeData'
import type { RecipeImportResult } from './recipeImport'

export interface ImportStat {
  label: string
  value: number
  accent?: boolean
  danger?: boolean
}

export function ImportStatTile({ label, value, accent, danger }: ImportStat) {
  return (
    <div
      className={cn('rounded-md border px-3 py-2', accent && 'bg-accent', danger && 'border-destructive/40')}
    >
      <dd className={cn('font-semibold text-xl tabular-nums', danger && 'text-destructive')}>
        {count(value)}
      </dd>
      <dt className="text-muted-foreground text-xs">{label}</dt>
    </div>
  )
}

function ImportTiles({ stats }: { stats: readonly ImportStat[] }) {
  return (
    <dl className="grid grid-cols-2 gap-2 sm:grid-cols-3 lg:grid-cols-6 [&>div]:flex [&>div]:flex-col">
      {stats.map((stat) => (
        <ImportStatTile key={stat.label} {...stat} />
      ))}
    </dl>
  )
}

/** What was read from the workbooks. */
export function FoundTiles({ data }: { data: RecipeWorkbookData }) {
  const flags = data.review_warnings.length
  return (
    <ImportTiles
      stats={[
        { label: 'Ingredients', value: data.ingredients.length },
        { label: 'Menu items', value: data.menu_items.length },
        { label: 'BOM lines', value: data.menu_items.reduce((sum, { lines }) => sum + lines.length, 0) },
        { label: 'Modifiers', value: data.modifier_items.length },
        { label: 'Categories', value: data.categories.length },
        { label: 'Review flags', value: flags, danger: flags > 0 },
      ]}
    />
  )
}

type Counted = Exclude<keyof RecipeImportResult, 'ok' | 'errors'>
/** What is new in the company's lists stands out. */
export type ResultTile = [label: string, count: Counted, accent?: true]

interface ImportResultProps {
  title: string
  result: RecipeImportResult
  tiles: readonly ResultTile[]
}

export function ImportResult({ title, result, tiles }: ImportResultProps) {
  const errors = result.errors ?? []
  return (
    <>
      <h2 className="font-semibold">{title}</h2>
      <ImportTiles
        stats={[
          ...tiles.map(([label, name, accent]) => ({
            label,
            value: result[name],
            accent: accent && result[name] > 0,
          })),
          { label: 'Errors', value: errors.length, danger: errors.length > 0 },
        ]}
      />
      {errors.length > 0 && (
        <section className="rounded-md border border-destructive/40 px-3 py-2">
          <h3 className="font-semibold">Errors</h3>
          <ul className="max-h-80 overflow-y-auto">
            {errors.map(({ context, message }) => (
              <li key={`${context}: ${message}`} className="border-hairline border-t py-1.5 first:border-0">
                <b className="font-semibold">{context}:</b> {message}
              </li>
            ))}
          </ul>
        </section>
      )}
    </>
  )
}
