/*
 * Catches addresses that no route matches. In a desktop shell, or when the address looks like a
 * file's, it goes on to the terminal's sign-in; elsewhere it logs the address and shows a 404
 * page.
 */
import { lazy, Suspense, useEffect } from 'react'
import { Link, Navigate, useLocation } from 'react-router'
import { buttonVariants } from '@/ui/Button'
import { PageHeading } from '@/ui/page/PageHeading'
import { TERMINAL_SIGN_IN } from '../routes/routes'
import { isDesktop } from '../shell/platform'

/**
 * `lazy` wants a default export, so the named one is wrapped as such. The footer loads only when
 * the 404 page is shown.
 */
const AppLegalFooter = lazy(async () => ({
  default: (await import('@/auth/AppLegalFooter')).AppLegalFooter,
}))

/** Shells open the application from a file of their own, whose path no route can match. */
function isOpenedInTerminal(pathname: string): boolean {
  // Any one sign is enough: '/index.html' matches by its ending, '/C:/app/start' by its drive
  // letter.
  return (
    isDesktop() ||
    window.location.protocol === 'file:' ||
    /\.html?$/i.test(pathname) ||
    /^\/[a-z]:\//i.test(pathname)
  )
}

export default function NotFoundPage() {
  const { pathname } = useLocation()
  // If the sign-in address itself ends up here, redirecting to it would go round in circles, so it
  // gets the 404 page.
  const inTerminal = isOpenedInTerminal(pathname) && pathname !== TERMINAL_SIGN_IN

  useEffect(() => {
    if (!inTerminal) console.warn('404 — non-existent route:', pathname)
  }, [inTerminal, pathname])

  if (inTerminal) return <Navigate to={TERMINAL_SIGN_IN} replace />
  return (
    <div className="flex min-h-dvh flex-col">
      <main className="grid grow place-content-center justify-items-center gap-2 p-6 text-center">
        <PageHeading className="font-bold font-heading text-6xl tabular-nums">404</PageHeading>
        <p className="text-lg text-muted-foreground">Oops! Page not found</p>
        <Link to="/" className={buttonVariants({ className: 'mt-4' })}>
          Return to Home
        </Link>
      </main>
      <Suspense>
        <AppLegalFooter />
      </Suspense>
    </div>
  )
}
