/*
 * Draws the comparison of the plans as one table, with a `tbody` for each category and a row for
 * each feature. The names of the columns and the cells of a row come from separate lists and are
 * matched by position alone. A plan added or moved in one must therefore change in the other too.
 */
import { Check, X } from 'lucide-react'
import { cn } from '@/ui/cn'
import { Band, BandHeading } from '../../Band'
import { PLAN_COLUMN_NAMES, PLAN_COMPARISON_MATRIX } from '../../content/plans'

/**
 * Gives false for the other columns, which `cn` leaves out. It finds the column by its name, so
 * renaming "Build" in the list would take the shade away without any error.
 */
const shadeOf = (column: number) => PLAN_COLUMN_NAMES[column] === 'Build' && 'bg-primary/10'

/**
 * The heading of a category spans one column more than there are plans, for the column of feature
 * names. That first column sticks to the left while the rest scrolls, and needs its own background
 * to cover the cells passing under it.
 */
export function PlanComparison() {
  return (
    <Band tone="white" inner="max-w-5xl">
      <BandHeading over="Compare Plans">Full Feature Comparison</BandHeading>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: by keyboard it scrolls only with the focus in it */}
      <section tabIndex={0} aria-label="Full Feature Comparison" className="focus-ring overflow-x-auto">
        <table className="w-full min-w-2xl border-collapse">
          <thead>
            <tr className="border-b">
              <th scope="col" className="p-3 text-left">
                Feature
              </th>
              {PLAN_COLUMN_NAMES.map((name, column) => (
                <th key={name} scope="col" className={cn('p-3', shadeOf(column))}>
                  {name}
                </th>
              ))}
            </tr>
          </thead>
          {PLAN_COMPARISON_MATRIX.map(({ category, features }) => (
            <tbody key={category}>
              <tr className="border-b">
                <th
                  scope="rowgroup"
                  colSpan={PLAN_COLUMN_NAMES.length + 1}
                  className="px-3 pt-6 pb-2 text-left text-primary"
                >
                  {category}
                </th>
              </tr>
              {features.map(({ label, plans }) => (
                <tr key={label} className="border-b">
                  <th scope="row" className="sticky left-0 bg-background p-3 text-left font-normal">
                    {label}
                  </th>
                  {plans.map((cell, column) => (
                    <td
                      key={PLAN_COLUMN_NAMES[column]}
                      className={cn('p-3 text-center text-sm', shadeOf(column))}
                    >
                      <Cell>{cell}</Cell>
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          ))}
        </table>
      </section>
    </Band>
  )
}

/**
 * Text, such as a limit, is shown as it is; true becomes a tick and false a cross. The icons carry
 * "Yes" and "No" for screen readers, as the cell has no other content.
 */
function Cell({ children }: { children: boolean | string }) {
  // Has to come first: any text that isn't empty is truthy and would otherwise turn into a tick.
  if (typeof children === 'string') return children
  return children ? (
    <Check role="img" aria-label="Yes" className="mx-auto size-5 text-primary" />
  ) : (
    <X role="img" aria-label="No" className="mx-auto size-5 text-muted-foreground/80" />
  )
}
