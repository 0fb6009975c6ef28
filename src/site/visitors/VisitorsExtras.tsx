import { Suspense, useEffect, useState } from 'react'
import { hasAnswered, onCookieAnswer } from '@/core/consent/cookieAnswer'
import { onDemand } from '@/shared/onDemand'
import { NotifierArea, ToastArea } from '@/ui/layers/ToastAreas'
import { trackPageView } from '../analytics/siteAnalytics'

const ConsentCard = onDemand(() => import('@/core/consent/ConsentCard'))

/** A visitor first sees the page, then the question. */
const ASK_AFTER_MS = 1500

/** What the application has around each of its pages: messages, the question about cookies, the count of visits. */
export default function VisitorsExtras() {
  const [asks, setAsks] = useState(false)

  useEffect(() => {
    trackPageView()
    const follow = () => void import('../analytics/siteTags').then(({ followWithTags }) => followWithTags())
    if (hasAnswered()) return follow()
    const timer = setTimeout(() => setAsks(true), ASK_AFTER_MS)
    const forget = onCookieAnswer(follow)
    return () => {
      clearTimeout(timer)
      forget()
    }
  }, [])

  return (
    <>
      <ToastArea />
      <NotifierArea />
      {asks && (
        <Suspense>
          <ConsentCard
            onChoose={(choice) => {
              setAsks(false)
              void import('@/core/consent/consent').then(({ saveConsent }) => saveConsent(choice))
            }}
          />
        </Suspense>
      )}
    </>
  )
}
