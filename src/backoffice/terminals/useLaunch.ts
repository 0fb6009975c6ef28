import { useNavigate } from 'react-router'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { type LaunchableTerminal, launchTerminal } from './terminals'

/** Opens a terminal in this browser, and says how that went. */
export function useLaunch() {
  const navigate = useNavigate()
  return async (terminal: LaunchableTerminal) => {
    try {
      const next = await launchTerminal(terminal)
      notify.success(`Launched terminal ${terminal.terminal_code}`)
      // The way back from a page that customers use must not lead here.
      navigate(next, { replace: next !== '/pos' })
    } catch (error) {
      console.error('Error launching terminal:', error)
      notify.error('Failed to launch terminal', { description: failureText(error) })
    }
  }
}
