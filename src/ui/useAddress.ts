import { useLocation, useSearchParams } from 'react-router'

/** The state of an address that replaces the last one and yet leads away from what is open, such as the next tab. */
export const LEADS_AWAY = { leadsAway: true }

type Change = (change: (params: URLSearchParams) => unknown, state?: typeof LEADS_AWAY) => void

/**
 * What is chosen on a page stands in its address: a reload, a link and the browser's Back bring the same. Back itself
 * leaves the page, and doesn't lead through all that was looked at. A choice that takes away what is open names
 * `LEADS_AWAY`, and typed work is asked about first.
 */
export function useAddress(): [URLSearchParams, Change] {
  const [params, setParams] = useSearchParams()
  const { state: now } = useLocation()
  const kept = now === LEADS_AWAY ? null : now
  return [
    params,
    (change, state = kept) =>
      setParams(
        (next) => {
          change(next)
          return next
        },
        { replace: true, preventScrollReset: true, state },
      ),
  ]
}
