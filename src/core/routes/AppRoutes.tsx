import { type ComponentType, lazy, Suspense } from 'react'
import { Navigate, Route, Routes } from 'react-router'
import { ErrorState } from '@/ui/ErrorState'
import NotFoundPage from '../pages/NotFoundPage'
import { MfaRouteGuard } from '../session/MfaRouteGuard'
import { isShellRuntime } from '../shell/platform'
import { PageSkeleton } from './PageSkeleton'
import { type AppRoute, ROUTES, TERMINAL_SIGN_IN } from './routes'

/** A page that fails to arrive is an error of the line or an old build, and not of the page. */
function loadedOnDemand(load: NonNullable<AppRoute['load']>): ComponentType {
  return lazy(async () => {
    try {
      return await load()
    } catch (error) {
      console.error('[routes] a page could not be loaded:', error)
      return { default: PageNotLoaded }
    }
  })
}

const PAGES = ROUTES.map(({ load, ...route }) => ({ ...route, Page: load && loadedOnDemand(load) }))

export function AppRoutes() {
  return (
    <Suspense fallback={<PageSkeleton />}>
      <Routes>
        {PAGES.map((page) => (
          <Route key={page.path} path={page.path} element={elementOf(page)} />
        ))}
        <Route path="*" element={<NotFoundPage />} />
      </Routes>
    </Suspense>
  )
}

function elementOf({ Page, redirectTo, webOnly, secondFactor }: (typeof PAGES)[number]) {
  if (webOnly && isShellRuntime) return <Navigate to={TERMINAL_SIGN_IN} replace />
  if (redirectTo) return <Navigate to={redirectTo} replace />
  if (!Page) return <NotFoundPage />
  return secondFactor ? (
    <MfaRouteGuard>
      <Page />
    </MfaRouteGuard>
  ) : (
    <Page />
  )
}

function PageNotLoaded() {
  return (
    <main className="grid min-h-dvh place-content-center">
      <ErrorState
        title="This page could not be loaded"
        safe="Nothing was changed."
        advice="Check your internet connection and try again."
        onRetry={() => window.location.reload()}
      />
    </main>
  )
}
