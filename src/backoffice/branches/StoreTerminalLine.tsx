/*
 * Shows one terminal of a store with its state and the means to sign in there: a link to copy, a
 * shortcut to the sign-in page and, for those allowed, a password reset. The current password is
 * not displayed, only dots. A new one arrives with the answer to a reset and is shown in a
 * notification that stays for a minute.
 */
import { Copy, ExternalLink } from 'lucide-react'
import { Link, useNavigate } from 'react-router'
import { getPublicOrigin } from '@/auth/publicOrigin'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { useTabLink } from '@/frame/navigation/useNavigation'
import { copyText } from '@/shared/files'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { Tooltip } from '@/ui/layers/Tooltip'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { agreesToReset } from '../terminals/agreesToReset'
import { resetTerminalPassword } from '../terminals/terminals'
import { terminalsPathOf } from '../terminals/terminalsPath'
import { type Store, type StoreTerminal, stateOf } from './storeTerminals'
import { useBranchRights } from './useBranchRights'

/** Long enough to write it down, or to copy it. */
const PASSWORD_SHOWN_MS = 60_000

/**
 * When copying fails, the text itself goes into the error message so that it can still be selected
 * by hand.
 */
async function copy(text: string, done: string) {
  if (await copyText(text)) notify.success(done)
  else notify.error('Failed to copy to clipboard', { description: text })
}

export function StoreTerminalLine({ terminal, store }: { terminal: StoreTerminal; store: Store }) {
  const { terminal_code: code, username, kind } = terminal
  const state = stateOf(terminal)
  // The code is encoded because it goes into a query string: a code such as "A&1" becomes "A%261"
  // instead of ending the parameter at the ampersand.
  const address = `${getPublicOrigin()}${TERMINAL_SIGN_IN}?code=${encodeURIComponent(code)}`
  // A viewer without a link to the terminals tab sees the code as plain text.
  const hasTerminalsPage = Boolean(useTabLink()('terminals'))
  const navigate = useNavigate()
  // The rights are read for the store's own company and then asked for this particular store
  // before the reset button is shown.
  const { maySetUpTerminals } = useBranchRights(store.customer_id)
  // Refreshing 'terminals' matches the start of the store list's query key, so that list is read
  // again as well.
  const reset = useSave(() => resetTerminalPassword({ id: terminal.id, branches: store }), {
    failure: 'Failed to reset password',
    refresh: ['terminals'],
    // This notification is the one place in the component where the new password appears. Once it
    // is gone, seeing a password takes another reset.
    onSaved: ({ password }) =>
      notify.success(`New password: ${password}`, {
        duration: PASSWORD_SHOWN_MS,
        action: { label: 'Copy', onClick: () => void copy(password, 'Password copied') },
      }),
  })

  // Asks first, and sends nothing if the user declines.
  async function resetPassword() {
    if (await agreesToReset(terminal)) reset.mutate()
  }

  // The shortcut hands code and branch over as navigation state, while the copied address carries
  // only the code, since state does not travel with a link. A missing username reads "Not set" on
  // screen but is left blank in the copied details.
  return (
    <li className="grid gap-1 rounded-md border bg-card px-3 py-2">
      <div className="flex items-center gap-2">
        {hasTerminalsPage ? (
          <Link to={terminalsPathOf(store.id)} className="font-medium hover:underline">
            {code}
          </Link>
        ) : (
          <span className="font-medium">{code}</span>
        )}
        {kind === 'kiosk' && <Badge variant="info">Kiosk</Badge>}
        <State needs={state === 'Disabled' ? 'soon' : undefined}>{state}</State>
        <div className="ml-auto flex">
          <Tooltip content="Copy the login address">
            <Button
              variant="ghost"
              size="icon"
              aria-label={`Copy the login address of ${code}`}
              onClick={() => copy(address, 'Terminal login URL copied to clipboard')}
            >
              <Copy />
            </Button>
          </Tooltip>
          <Tooltip content="Open the terminal’s sign-in">
            <Button
              variant="ghost"
              size="icon"
              aria-label={`Open the sign-in of ${code}`}
              onClick={() =>
                navigate(TERMINAL_SIGN_IN, {
                  state: { terminalCode: code, branchId: store.id, branchName: store.name },
                })
              }
            >
              <ExternalLink />
            </Button>
          </Tooltip>
        </div>
      </div>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-1 text-muted-foreground text-xs">
        <span>User: {username || 'Not set'}</span>
        <span>Pass: ••••••</span>
        {maySetUpTerminals(store) && (
          <Button
            variant="link"
            size="sm"
            className="px-0"
            disabled={reset.isPending}
            onClick={resetPassword}
          >
            {reset.isPending ? 'Resetting...' : 'Reset to view'}
          </Button>
        )}
        <span className="wrap-anywhere select-text max-sm:hidden">{address}</span>
        <Button
          variant="link"
          size="sm"
          className="px-0"
          onClick={() =>
            copy(
              `Username: ${username ?? ''}\nURL: ${address}`,
              'Login details copied (password hidden — use Reset to view)',
            )
          }
        >
          Copy login details
        </Button>
      </div>
    </li>
  )
}
