import { useQuery } from '@tanstack/react-query'
import { ChevronRight, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { State } from '@/ui/figures/State'
import { WIDE_CARD } from '@/ui/ground'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { ListSkeleton } from './ListSkeleton'
import { SetMenuCourses } from './SetMenuCourses'
import { CourseLimitForm, SetMenuForm, SetMenuItemForm } from './SetMenuForms'
import { NEW_LIMIT, NEW_SET_MENU_ITEM, type SetMenu, setMenusQuery } from './setMenus'

export default function SetMenusPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <SetMenusOf tenantId={tenantId} /> : null
}

function SetMenusOf({ tenantId }: { tenantId: string }) {
  const { canEdit, guard, banner } = useHqEditGuard('Set Menus')
  const { data: menus, error, refetch } = useQuery(setMenusQuery(tenantId))
  const [expandedId, expand] = useState<string | null>(null)
  const [lastItem, setLastItem] = useState(NEW_SET_MENU_ITEM)
  const [lastLimit, setLastLimit] = useState(NEW_LIMIT)
  const [form, openForm] = useState<ReactNode>(null)

  const openNew = () =>
    guard('New set menu', () => openForm(<SetMenuForm tenantId={tenantId} guard={guard} />))
  const addItem = (menu: SetMenu) =>
    guard('Add set menu item', () =>
      openForm(<SetMenuItemForm menu={menu} guard={guard} last={lastItem} onSaved={setLastItem} />),
    )
  const limit = (menu: SetMenu) =>
    guard('Edit course limits', () =>
      openForm(<CourseLimitForm menu={menu} guard={guard} last={lastLimit} onSaved={setLastLimit} />),
    )
  return (
    <>
      <PageHeader
        title="Set Menus / Combos"
        subtitle={ONLY_ON_RECORD}
        actions={
          <Button disabled={!canEdit} onClick={openNew}>
            <Plus /> New Set Menu
          </Button>
        }
      />
      {banner}
      {error && !menus && <LoadError what="The set menus" error={error} onRetry={refetch} />}
      {!menus && !error && <ListSkeleton />}
      {menus?.length === 0 && (
        <EmptyState
          title="No set menus yet."
          description="Create a combo or fixed-price meal deal."
          action={canEdit ? { label: 'New Set Menu', onClick: openNew } : undefined}
        />
      )}
      {menus && menus.length > 0 && (
        <ul aria-label="Set menus" className={`divide-y divide-hairline ${WIDE_CARD} px-3`}>
          {menus.map((menu) => {
            const isExpanded = menu.id === expandedId
            return (
              <li key={menu.id}>
                <button
                  type="button"
                  aria-expanded={isExpanded}
                  className="group focus-ring flex min-h-row w-full items-center gap-2 rounded-sm py-2 text-left"
                  onClick={() => expand(isExpanded ? null : menu.id)}
                >
                  <ChevronRight
                    aria-hidden
                    className={cn('size-4 shrink-0 text-muted-foreground', isExpanded && 'rotate-90')}
                  />
                  <span className="wrap-anywhere font-medium group-hover:underline">{menu.name}</span>
                  <State>{menu.is_active ? 'Active' : 'Inactive'}</State>
                  <span className="ml-auto font-medium tabular-nums">{money(menu.price ?? 0)}</span>
                </button>
                {isExpanded && (
                  <SetMenuCourses
                    menu={menu}
                    canEdit={canEdit}
                    guard={guard}
                    onAddItem={() => addItem(menu)}
                    onLimit={() => limit(menu)}
                  />
                )}
              </li>
            )
          })}
        </ul>
      )}
      <FormDialog open={form !== null} onClose={() => openForm(null)}>
        {form}
      </FormDialog>
    </>
  )
}
