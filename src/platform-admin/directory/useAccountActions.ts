/*
 * Carries out the account actions that need no more than a yes, and supplies what the dialogs
 * share after a change. The hook returns a function that looks up the question for an action,
 * waits for the answer and only then saves.
 */
import { tellTills } from '@/backoffice/people/tellTills'
import { callServerFunction } from '@/core/serverFunctions'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { DIRECTORY, type DirectoryUser, namedOf, titleOf } from './directory'

/** The page of a company's users shows the same people. */
export const REFRESH = [DIRECTORY, 'profiles']

/** The tills where he works know it at once, and not with their next look. */
export function tellHisTills({ places }: DirectoryUser): void {
  // Places are per branch but tills are told per company, so the Set turns three branches of one
  // company into one call. The calls are not awaited.
  for (const tenantId of new Set(places.map(({ company_id }) => company_id))) void tellTills({ tenantId })
}

/**
 * The keys are sent to the server as the `action`, so renaming one changes the request.
 */
const QUESTIONS = {
  verify_email: {
    title: 'Verify Email',
    text: (user: DirectoryUser) =>
      user.has_account
        ? `Manually verify ${user.email}? They will be able to sign in immediately.`
        : `Manually verify ${titleOf(user)}?`,
  },
  reset_password: {
    title: 'Reset Password',
    text: ({ email }: DirectoryUser) => `Send a password reset email to ${email}?`,
  },
  unblock_user: {
    title: 'Unblock User',
    text: (user: DirectoryUser) => `Unblock ${namedOf(user)}? They will be able to log in again.`,
  },
}

type SimpleAction = keyof typeof QUESTIONS

/** What is only asked about before it is done. */
export function useAccountActions() {
  const saving = useSave(
    ({ action, user }: { action: SimpleAction; user: DirectoryUser }) =>
      callServerFunction('manage-user', { action, userId: user.id }),
    {
      success: ({ message }) => message ?? 'Action completed',
      failure: 'Action failed',
      refresh: REFRESH,
      onSaved: (_, { action, user }) => {
        // Of the three actions only unblocking is passed on to the tills.
        if (action === 'unblock_user') tellHisTills(user)
      },
    },
  )
  return async (action: SimpleAction, user: DirectoryUser) => {
    const { title, text } = QUESTIONS[action]
    if (await confirm({ title, consequence: text(user), action: 'Confirm' })) saving.mutate({ action, user })
  }
}
