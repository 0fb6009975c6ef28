import { type ReactNode, Suspense, useEffect } from 'react'
import { Navigate, Route, Routes, useLocation } from 'react-router'
import NotFoundPage from '../pages/NotFoundPage'
import { MfaRouteGuard } from '../session/MfaRouteGuard'
import { isShellRuntime } from '../shell/platform'
import { loadedOnDemand } from './loadedOnDemand'
import { PageSkeleton } from './PageSkeleton'
import { ROUTES, TERMINAL_SIGN_IN } from './routes'
import { StayAtWorkplace } from './StayAtWorkplace'

const PAGES = ROUTES.map(({ load, ...route }) => ({ ...route, Page: load && loadedOnDemand(load) }))

/** An icon made from these opens a till. One from any other page opens that page again. */
const TILL_PAGES = /^\/(terminal-login|pos|kiosk|lookup|install|download)\b/

/** What browsers read when somebody puts the page on his home screen. */
function HomeScreenApp() {
  const isTill = TILL_PAGES.test(useLocation().pathname)
  useEffect(() => {
    if (!isTill) return
    const link = Object.assign(document.createElement('link'), { rel: 'manifest', href: '/manifest.json' })
    document.head.append(link)
    return () => link.remove()
  }, [isTill])
  return null
}

export function AppRoutes() {
  return (
    <StayAtWorkplace>
      <HomeScreenApp />
      <Suspense fallback={<PageSkeleton />}>
        <Routes>
          {PAGES.map((page) => (
            <Route key={page.path} path={page.path} element={elementOf(page)} />
          ))}
          <Route path="*" element={<NotFoundPage />} />
        </Routes>
      </Suspense>
    </StayAtWorkplace>
  )
}

function elementOf({ Page, redirectTo, webOnly, secondFactor }: (typeof PAGES)[number]) {
  if (webOnly && isShellRuntime) return <Navigate to={TERMINAL_SIGN_IN} replace />
  const page = Page ? <Page /> : <NotFoundPage />
  if (redirectTo) return <Redirect to={redirectTo}>{page}</Redirect>
  return secondFactor ? <MfaRouteGuard>{page}</MfaRouteGuard> : page
}

/** Decided anew each time: the device may have become a till since the page was opened. */
function Redirect({ to, children }: { to: () => string | undefined; children: ReactNode }) {
  const elsewhere = to()
  return elsewhere ? <Navigate to={elsewhere} replace /> : children
}
