import type { ReactNode } from 'react'
import { Navigate, useLocation } from 'react-router'
import { ErrorState } from '@/ui/page/ErrorState'
import { PageSkeleton } from '../routes/PageSkeleton'
import { useAuth } from './AuthProvider'

/** Keeps the back office closed until the user has signed in, with the texted code where they use one. */
export function MfaRouteGuard({ children }: { children: ReactNode }) {
  const { user, loading, isConfirmed, confirm } = useAuth()
  const { pathname, search } = useLocation()

  if (loading) return <PageSkeleton />
  if (!user) return <Navigate to="/auth" replace state={{ returnTo: pathname + search }} />
  if (isConfirmed) return children
  return (
    <main className="grid min-h-dvh place-content-center">
      <ErrorState
        title="We could not check your sign-in"
        safe="You are still signed in."
        advice="Check your internet connection and try again."
        onRetry={confirm}
      />
    </main>
  )
}
