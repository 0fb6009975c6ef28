import { QueryClientProvider } from '@tanstack/react-query'
import { lazy, type ReactNode, Suspense } from 'react'
import {
  createBrowserRouter,
  createHashRouter,
  RouterProvider,
  useLocation,
  useRouteError,
} from 'react-router'
import { NotifierArea, ToastArea } from '@/ui/layers/ToastAreas'
import { OfflineBadge } from '../connectivity/OfflineBadge'
import { OfflineRouteGuard } from '../connectivity/OfflineRouteGuard'
import { CookieConsentBanner } from '../consent/CookieConsentBanner'
import { ErrorBoundary } from '../errors/ErrorBoundary'
import { EdgeCompatBanner } from '../performance/EdgeCompatBanner'
import { LegacyBrowserBanner } from '../performance/LegacyBrowserBanner'
import { PortalProvider } from '../portal/PortalProvider'
import { TenantThemeProvider } from '../portal/TenantThemeProvider'
import { AuthProvider } from '../session/AuthProvider'
import { isDesktop, isShellRuntime } from '../shell/platform'
import { SeenBySupport } from '../support/SeenBySupport'
import { AppRoutes } from './AppRoutes'
import { queryClient } from './queryClient'

/** A till sells without it, so a part that doesn't arrive must not take the page with it. */
const DesktopUpdatePrompt = lazy(() =>
  import('@/terminal/device/DesktopUpdatePrompt').catch(() => ({ default: () => null })),
)

/** Blockers of advertisements may refuse it: nobody needs it for his work. */
const SiteVisits = lazy(() => import('@/site/analytics/SiteVisits').catch(() => ({ default: () => null })))

/**
 * One route for everything: who is signed in and where outlives each page. A page may hold back the way to another one
 * (`useBlocker`), which only this kind of router allows.
 */
const router = (isShellRuntime ? createHashRouter : createBrowserRouter)([
  { path: '*', Component: Application, ErrorBoundary: RouteError },
])

export function AppRoot() {
  return (
    <QueryClientProvider client={queryClient}>
      <ToastArea />
      <NotifierArea />
      {/* With transitions the old page would stay, deaf, until the next one has arrived. */}
      <RouterProvider router={router} useTransitions={false} />
    </QueryClientProvider>
  )
}

function Application() {
  return (
    <>
      {!isShellRuntime && (
        <>
          <EdgeCompatBanner />
          <LegacyBrowserBanner />
        </>
      )}
      <ErrorBoundary>
        <AuthProvider>
          <PortalProvider>
            <TenantThemeProvider>
              <PageBoundary>
                <OfflineBadge />
                {isDesktop() && (
                  <Suspense>
                    <DesktopUpdatePrompt />
                  </Suspense>
                )}
                <OfflineRouteGuard>
                  <AppRoutes />
                </OfflineRouteGuard>
                {!isShellRuntime && (
                  <>
                    <CookieConsentBanner />
                    <SeenBySupport />
                  </>
                )}
                <Suspense>
                  <SiteVisits />
                </Suspense>
              </PageBoundary>
            </TenantThemeProvider>
          </PortalProvider>
        </AuthProvider>
      </ErrorBoundary>
    </>
  )
}

/** The router would show a page of its own for what our boundaries let through. */
function RouteError(): ReactNode {
  throw useRouteError()
}

/** A page that crashed is left by going to another one. */
function PageBoundary({ children }: { children: ReactNode }) {
  return <ErrorBoundary resetKey={useLocation()}>{children}</ErrorBoundary>
}
