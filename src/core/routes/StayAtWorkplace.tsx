import { type ReactNode, useEffect, useReducer } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { publicWorkplace } from '../shell/publicWorkplace'

/** The application that carries a terminal opens it by itself. */
const OPENED_BY_SHELL = '/desktop-update'

/**
 * On a device that stands among customers every address leads back to its own page, typed or by the way back: behind it
 * lie the office of who has set it up, and the button that makes the device forget what it is.
 */
export function StayAtWorkplace({ children }: { children: ReactNode }) {
  const location = useLocation()
  const navigate = useNavigate()
  const [, lookAgain] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    // A page that the browser has kept comes back as it was left.
    const onShow = ({ persisted }: PageTransitionEvent) => void (persisted && lookAgain())
    window.addEventListener('pageshow', onShow)
    return () => window.removeEventListener('pageshow', onShow)
  }, [])
  const workplace = publicWorkplace()
  const isElsewhere = workplace && ![workplace, OPENED_BY_SHELL].includes(location.pathname)
  // With each move anew: whoever goes back again before the page has been drawn would else stay there, before an empty one.
  // Not in its place in the history: each way back then ends at the same page, and never before the application.
  useEffect(() => {
    if (location && isElsewhere) void navigate(workplace)
  }, [location, isElsewhere, workplace, navigate])
  return isElsewhere ? null : children
}
