/*
 * Reads and changes a branch's app menu through one server function, whose action picks between
 * listing, adding everything and showing or hiding one product. The remaining functions are plain
 * judgements on listed items: live means shown and not blocked, and the summary counts with the
 * same tests.
 */
import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'

export type AppMenuItem = NonNullable<FunctionReply<'branch-app-catalogue'>['items']>[number]

const NAME = 'branch-app-catalogue'

/** Every product that the branch sells, whether the app offers it or not. */
export const appMenuOf = (branchId: string) => ({
  queryKey: ['app-menu', branchId],
  queryFn: async (): Promise<AppMenuItem[]> => {
    const { items } = await callServerFunction(
      NAME,
      { branch_id: branchId, action: 'list' },
      { mustConfirm: true, fallback: 'Could not load catalogue' },
    )
    return items ?? []
  },
})

/** How many products came in. */
export async function addWholeMenu(branchId: string): Promise<number> {
  const { added } = await callServerFunction(NAME, { branch_id: branchId, action: 'add_all' })
  return added ?? 0
}

export const showInApp = (branchId: string, item: AppMenuItem, isVisible: boolean) =>
  callServerFunction(NAME, {
    branch_id: branchId,
    action: 'set_visible',
    product_id: item.product_id,
    is_visible: isVisible,
  })

/**
 * An empty online name falls back to the product's own name as well, not just a missing one.
 */
export const nameOf = ({ online_name, name }: AppMenuItem) => online_name || name

/**
 * Only null counts as unpriced; a price of 0 doesn't block a product.
 */
export const isBlocked = ({ branch_available, price }: AppMenuItem) => !branch_available || price === null

export const isShown = ({ in_catalogue, is_visible }: AppMenuItem) => in_catalogue && is_visible

export const isLive = (item: AppMenuItem) => isShown(item) && !isBlocked(item)

/** Goods that tills hide come in one by one. */
export const isAddable = (item: AppMenuItem) => item.on_till_menu && !item.in_catalogue && !isBlocked(item)

/** What keeps a product of the app's menu from the members. */
export const issuesOf = (item: AppMenuItem): string[] =>
  [
    item.price === null && 'No branch price',
    !item.branch_available && 'Not available at this branch',
    !item.is_visible && 'Hidden in app',
  ].filter((issue) => issue !== false)

export function summariseAppMenu(products: readonly AppMenuItem[]) {
  // Products outside the app's menu drop out first, so their missing prices don't hold it back.
  // Three items, one live, one hidden and one shown without a price, give visible 2, live 1,
  // unpriced 1 and ready false.
  const items = products.filter(({ in_catalogue }) => in_catalogue)
  const live = items.filter(isLive).length
  const unpriced = items.filter(({ price }) => price === null).length
  return {
    items,
    visible: items.filter(isShown).length,
    live,
    unpriced,
    ready: live > 0 && unpriced === 0,
  }
}
