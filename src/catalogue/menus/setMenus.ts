/*
 * Reads set menus, their items and their course limits from the backend, and holds the schemas and
 * starting values for editing them. The query builders pair a cache key with its reader, and the
 * key begins with the table's name, so all queries of one table can be invalidated together. Menus
 * and items are read page by page, limits in a single request. `saveLimit` is the one write here.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { reachedRow } from '@/core/writes'
import { groupBy } from '@/shared/groupBy'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { nameField, orElse } from './fields'

export const SET_MENU_COURSE_GROUPS = ['Starter', 'Main', 'Dessert', 'Side', 'Beverage'] as const

/**
 * `id` settles the order of menus created at the same moment. Without it their order could differ
 * from one request to the next, and a page could repeat a row or miss one.
 */
const readMenus = (tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('set_menus')
      .select('id, name, description, price, is_active')
      .eq('tenant_id', tenantId)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )

export type SetMenu = Awaited<ReturnType<typeof readMenus>>[number]

export const setMenusQuery = (tenantId: string) => ({
  queryKey: ['set_menus', tenantId, 'page'],
  queryFn: () => readMenus(tenantId),
})

/**
 * `itemsByCourse` keeps the order given here, so this sorting also decides how the courses follow
 * one another. As with the menus, `id` keeps the pages from overlapping.
 */
const readItems = (menuId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('set_menu_items')
      .select(
        'id, course_group, price_adjustment, product:products (name, base_price, retail_incl, vat_type)',
      )
      .eq('set_menu_id', menuId)
      .order('course_group')
      .order('display_order')
      .order('id')
      .range(from, to),
  )

export type SetMenuItem = Awaited<ReturnType<typeof readItems>>[number]

export const setMenuItemsQuery = (menuId: string) => ({
  queryKey: ['set_menu_items', menuId],
  queryFn: () => readItems(menuId),
})

export const setMenuLimitsQuery = (menuId: string) => ({
  queryKey: ['set_menu_limits', menuId],
  async queryFn() {
    // `throwOnError` makes a failed request reject, so the query ends in its error state instead
    // of holding empty data.
    const { data } = await backendClient
      .from('set_menu_limits')
      .select('id, course_group, min_select, max_select')
      .eq('set_menu_id', menuId)
      .order('course_group')
      .throwOnError()
    return data
  },
})

/** In the order in which the items come; those without a course stand last. */
export const itemsByCourse = (items: readonly SetMenuItem[]) =>
  groupBy(items, ({ course_group }) => course_group || 'Other')

export const setMenuSchema = z.object({
  name: nameField,
  description: z.string().check(z.trim()),
  price: orElse(0),
})

export const NEW_SET_MENU = { name: '', description: '', price: 0 }

/**
 * Items and limits share this, so a limit can be set for just those courses an item can be put in.
 */
const course = z.enum(SET_MENU_COURSE_GROUPS)

export const setMenuItemSchema = z.object({
  course_group: course,
  product_id: z.string().check(z.minLength(1, 'Choose a product')),
  price_adjustment: orElse(0),
})

export type NewSetMenuItem = z.output<typeof setMenuItemSchema>

/**
 * The empty `product_id` is refused by the schema, so a new item cannot pass before a product is
 * chosen.
 */
export const NEW_SET_MENU_ITEM: NewSetMenuItem = { course_group: 'Main', product_id: '', price_adjustment: 0 }

export const limitSchema = z.object({ course_group: course, min_select: orElse(0), max_select: orElse(0) })

export type CourseLimit = z.output<typeof limitSchema>

export const NEW_LIMIT: CourseLimit = { course_group: 'Main', min_select: 1, max_select: 1 }

/** A course has one limit: the new one takes the place of the old. */
export const saveLimit =
  (menuId: string) =>
  async ({ values }: RecordChange<CourseLimit>): Promise<void> => {
    // Menu and course together decide the conflict, which needs a unique constraint over both
    // columns. Saving Main with 1 to 2 over Main with 1 to 1 changes that row, while Dessert gets
    // a row of its own.
    const { data } = await backendClient
      .from('set_menu_limits')
      .upsert({ set_menu_id: menuId, ...values }, { onConflict: 'set_menu_id,course_group' })
      .select('id')
      .throwOnError()
    // The written rows come back only because of `select('id')` above; without it there would be
    // nothing to hand over here.
    reachedRow(data)
  }
