import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import type { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { deleteRow } from '@/core/writes'
import { money } from '@/shared/officeText'
import { resolveRetailPrice } from '@/shared/prices'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { adjustmentText } from './fields'
import { itemsByCourse, type SetMenu, setMenuItemsQuery, setMenuLimitsQuery } from './setMenus'

interface SetMenuCoursesProps extends Pick<ReturnType<typeof useHqEditGuard>, 'canEdit' | 'guard'> {
  menu: SetMenu
  onAddItem: () => void
  onLimit: () => void
}

/** What an open menu holds, course by course. */
export function SetMenuCourses({ menu, canEdit, guard, onAddItem, onLimit }: SetMenuCoursesProps) {
  const items = useQuery(setMenuItemsQuery(menu.id))
  const limits = useQuery(setMenuLimitsQuery(menu.id))
  const removal = useSave((id: string) => deleteRow('set_menu_items', id), {
    success: 'Item removed',
    refresh: ['set_menu_items'],
  })
  const failed = [items, limits].find(({ data, error }) => error && !data)
  if (failed) return <LoadError what="The courses" error={failed.error} onRetry={failed.refetch} />
  if (!items.data || !limits.data) return <Skeleton className="h-32" aria-label="Loading…" />
  return (
    <div className="grid gap-3 pb-4 sm:pl-6">
      {menu.description && <p className="wrap-anywhere text-muted-foreground">{menu.description}</p>}
      <div className="flex flex-wrap items-center gap-2">
        <Button variant="outline" size="sm" disabled={!canEdit} onClick={onAddItem}>
          <Plus /> Add Item
        </Button>
        <Button variant="outline" size="sm" disabled={!canEdit} onClick={onLimit}>
          Course Limits
        </Button>
        {limits.data.map(({ id, course_group, min_select, max_select }) => (
          <Badge key={id} variant="secondary" className="tabular-nums">
            {course_group}: pick {min_select}-{max_select}
          </Badge>
        ))}
      </div>
      <div className="grid gap-x-8 gap-y-3 md:grid-cols-2">
        {Array.from(itemsByCourse(items.data), ([course, offered]) => (
          <section key={course} aria-label={course} className="min-w-0">
            <h3 className="border-b pb-1 font-medium">{course}</h3>
            <ul className="divide-y divide-hairline">
              {offered.map(({ id, product, price_adjustment: adjustment }) => (
                <li key={id} className="flex items-center gap-2">
                  <span className="wrap-anywhere min-w-0 grow">{product?.name ?? 'Unknown'}</span>
                  {Boolean(adjustment) && (
                    <Badge variant="outline" className="tabular-nums">
                      {adjustmentText(adjustment!)}
                    </Badge>
                  )}
                  <span className="text-muted-foreground tabular-nums">
                    {product && money(resolveRetailPrice(product))}
                  </span>
                  <Button
                    variant="ghost"
                    size="icon"
                    instantTouch={false}
                    className="text-muted-foreground hover:text-destructive"
                    aria-label={`Remove: ${product?.name ?? 'Unknown'}`}
                    disabled={!canEdit || removal.isPending}
                    onClick={() => guard('Remove set menu item', () => removal.mutate(id))}
                  >
                    <Trash2 />
                  </Button>
                </li>
              ))}
            </ul>
          </section>
        ))}
      </div>
    </div>
  )
}
