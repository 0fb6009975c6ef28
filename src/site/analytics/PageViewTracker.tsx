import { useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { onCookieAnswer } from '@/core/consent/cookieAnswer'
import { useAuth } from '@/core/session/AuthProvider'
import { isSecretRoute } from './pageAddress'
import { markPageStart, trackPageView } from './siteAnalytics'
import { followWithTags } from './siteTags'

/** Reports each page that somebody opens, once the page has its turn. */
export function PageViewTracker() {
  const { pathname, search } = useLocation()
  const userId = useAuth().user?.id
  const [answers, setAnswers] = useState(0)
  useEffect(() => onCookieAnswer(() => setAnswers((before) => before + 1)), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: another query is another page
  useEffect(() => {
    markPageStart()
    if (isSecretRoute(pathname)) return
    const timer = setTimeout(trackPageView)
    return () => clearTimeout(timer)
  }, [pathname, search])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them may let tags in or shut them out
  useEffect(() => {
    const timer = setTimeout(followWithTags)
    return () => clearTimeout(timer)
  }, [pathname, search, userId, answers])

  return null
}
