import { useNavigate } from 'react-router'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { notify } from '@/ui/toast'
import { type LaunchableTerminal, launchTerminal } from './terminals'

/** Opens a terminal in this browser, and says how that went. */
export function useLaunch() {
  const navigate = useNavigate()
  return async (terminal: LaunchableTerminal) => {
    const { terminal_code: code } = terminal
    try {
      const next = await launchTerminal(terminal)
      if (next.startsWith(TERMINAL_SIGN_IN)) {
        notify.info(`Sign ${code} in on this device`, {
          description: 'Customers use it, so it works in its own name and never in yours.',
        })
      } else notify.success(`Launched terminal ${code}`)
      // The way back from a page that customers use must not lead here.
      navigate(next, { replace: next !== '/pos' })
    } catch (error) {
      console.error('Error launching terminal:', error)
      notify.error('Failed to launch terminal')
    }
  }
}
