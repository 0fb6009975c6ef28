import { usePortalContext } from '@/core/portal/PortalProvider'
import { counted } from '@/shared/counted'
import type { MenuActions } from '@/ui/layers/menuActions'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { mayDeactivate, mayDelete, mayReactivate } from './askAboutBranch'
import { deactivateBranch, LISTS_OF_BRANCHES, type ListedBranch, reactivateBranch } from './branches'
import { useDeletion, useDeletions } from './DeletionProgress'
import { useBranchRights } from './useBranchRights'

interface Openers {
  open: (id: string) => void
  openTerminals: (branch: ListedBranch) => unknown
}

/** What can be done with a branch, for its line in the list. */
export function useBranchActions({ open, openTerminals }: Openers): (branch: ListedBranch) => MenuActions {
  const rights = useBranchRights(usePortalContext().context.tenantId)
  const deactivation = useSave(deactivateBranch, {
    success: ({ branch_name, terminals_deactivated, products_hidden }) =>
      `Branch "${branch_name}" deactivated — ${counted(terminals_deactivated, 'terminal')} & ${counted(products_hidden, 'product')} archived`,
    failure: 'Failed to deactivate branch',
    refresh: LISTS_OF_BRANCHES,
  })
  const reactivation = useSave(reactivateBranch, {
    success: ({ branch_name, terminals_reactivated, products_restored }) =>
      `Branch "${branch_name}" reactivated — ${counted(terminals_reactivated, 'terminal')} & ${counted(products_restored, 'product')} restored`,
    failure: 'Failed to reactivate branch',
    refresh: LISTS_OF_BRANCHES,
  })
  const deletion = useDeletion()
  const running = useDeletions()

  /** What goes on there is read first, and that may fail too. */
  async function ask(
    question: (branch: ListedBranch) => Promise<boolean>,
    branch: ListedBranch,
    act: () => void,
  ) {
    try {
      if (await question(branch)) act()
    } catch (error) {
      notify.error(error)
    }
  }

  return (branch) => {
    if (running.some(({ id }) => id === branch.id)) return []
    const mayKeep = rights.mayKeep(branch)
    if (branch.deleting_since) {
      return [
        rights.mayDelete(branch) && {
          label: 'Go On Deleting',
          destructive: true,
          onSelect: () => deletion.mutate(branch),
        },
      ]
    }
    return [
      branch.is_active && { label: 'View Terminals', onSelect: () => openTerminals(branch) },
      { label: mayKeep ? 'Edit Branch' : 'View Branch', onSelect: () => open(branch.id) },
      mayKeep &&
        branch.is_active && {
          label: 'Deactivate Branch',
          onSelect: () => ask(mayDeactivate, branch, () => deactivation.mutate(branch.id)),
        },
      mayKeep &&
        !branch.is_active && {
          label: 'Reactivate Branch',
          onSelect: () => ask(mayReactivate, branch, () => reactivation.mutate(branch.id)),
        },
      rights.mayDelete(branch) && {
        label: 'Delete Branch',
        destructive: true,
        onSelect: () => ask(mayDelete, branch, () => deletion.mutate(branch)),
      },
    ]
  }
}
