import type { ReactNode } from 'react'
import { useMenuLock } from '@/catalogue/products/useMenuLock'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'

/** Runs a change, after a question where the user stands in one branch. `label` says what happens: "Delete combo". */
export type Guard = (label: string, change: () => unknown) => Promise<void>

/** A form whose Save asks first, as the banner promises. */
export const guarded = <Form extends { submit: () => unknown }>(form: Form, guard: Guard, label: string) => ({
  ...form,
  submit: () => guard(label, form.submit),
})

interface HqEditGuard {
  /** Whether the user works for all branches. False until that is known. */
  canEdit: boolean
  guard: Guard
  /** Stands above the page's content. */
  banner: ReactNode
}

/**
 * For pages about what a company keeps once for all its branches, such as recipes: their buttons stand in the office of each
 * branch too. The backend refuses the same people; `subject` is how the page calls its own: "Set Menus".
 */
export function useHqEditGuard(subject: string): HqEditGuard {
  const { type, tenantId } = usePortalContext().context
  const { isFranchisor: canEdit, isLoading } = useMenuLock(tenantId)
  // A franchisee runs some branches, and the others share what he would change.
  const isAtBranch = type === 'branch' || type === 'franchisee'

  async function guard(label: string, change: () => unknown) {
    if (!canEdit) {
      notify.error('Read-only', { description: `${subject} can only be edited by head office.` })
      return
    }
    const isAgreed =
      !isAtBranch ||
      (await confirm({
        title: 'Save globally to all branches?',
        consequence: (
          <>
            You are editing {subject.toLowerCase()} from a branch portal as an admin. <b>{label}</b> will be
            applied at HQ level and synced to every branch. Continue?
          </>
        ),
        action: 'Save globally',
      }))
    if (isAgreed) await change()
  }

  return { canEdit, guard, banner: isLoading ? null : bannerOf(subject, canEdit, isAtBranch) }
}

function bannerOf(subject: string, canEdit: boolean, isAtBranch: boolean) {
  const are = subject.endsWith('s') ? 'are' : 'is'
  if (!canEdit) {
    return (
      <Alert title="Read-only at branch level" className="items-center py-1">
        {subject} {are} managed centrally from HQ. Ask somebody who works for all branches to change it.
      </Alert>
    )
  }
  if (!isAtBranch) return null
  return (
    <Alert variant="warning" title="Admin override active">
      <p>
        {subject} {are} governed by HQ. Any change you save here will be confirmed and applied{' '}
        <b>globally to every branch</b>.
      </p>
    </Alert>
  )
}
