import { QueryClientProvider } from '@tanstack/react-query'
import { lazy, type ReactNode, Suspense } from 'react'
import { BrowserRouter, HashRouter, useLocation } from 'react-router'
import { NotifierArea, ToastArea } from '@/ui/ToastAreas'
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
import { AppRoutes } from './AppRoutes'
import { queryClient } from './queryClient'

/** A till sells without it, so a part that doesn't arrive must not take the page with it. */
const DesktopUpdatePrompt = lazy(() =>
  import('@/terminal/device/DesktopUpdatePrompt').catch(() => ({ default: () => null })),
)

const AppRouter = isShellRuntime ? HashRouter : BrowserRouter

export function AppRoot() {
  return (
    <QueryClientProvider client={queryClient}>
      <ToastArea />
      <NotifierArea />
      {/* With transitions the old page would stay, deaf, until the next one has arrived. */}
      <AppRouter useTransitions={false}>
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
                  {!isShellRuntime && <CookieConsentBanner />}
                </PageBoundary>
              </TenantThemeProvider>
            </PortalProvider>
          </AuthProvider>
        </ErrorBoundary>
      </AppRouter>
    </QueryClientProvider>
  )
}

/** A page that crashed is left by going to another one. */
function PageBoundary({ children }: { children: ReactNode }) {
  return <ErrorBoundary resetKey={useLocation()}>{children}</ErrorBoundary>
}
