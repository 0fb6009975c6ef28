import { type ReactNode, useCallback, useEffect, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { ErrorState } from '@/ui/ErrorState'
import { backendClient } from '../backendClient'
import { PageSkeleton } from '../routes/PageSkeleton'
import { useAuth } from './AuthProvider'
import { isMfaDeviceTrusted, isMfaVerified, markMfaVerified } from './mfaDevice'

type Outcome = 'passed' | 'needs-code' | 'failed'

export async function checkSecondFactor(userId: string): Promise<Outcome> {
  if (isMfaVerified() || isMfaDeviceTrusted(userId)) {
    markMfaVerified()
    return 'passed'
  }
  try {
    const { data, error } = await backendClient
      .from('user_mfa_settings')
      .select('sms_mfa_enabled')
      .eq('user_id', userId)
      .maybeSingle()
    if (error) return 'failed'
    return data?.sms_mfa_enabled ? 'needs-code' : 'passed'
  } catch {
    return 'failed'
  }
}

/** Keeps the back office closed until the user has signed in, with the texted code where they use one. */
export function MfaRouteGuard({ children }: { children: ReactNode }) {
  const { user, loading } = useAuth()
  const { pathname, search } = useLocation()
  const { outcome, retry } = useSecondFactor(user?.id)

  if (!loading && (!user || outcome === 'needs-code')) {
    return <Navigate to="/auth" replace state={{ returnTo: pathname + search }} />
  }
  if (loading || !outcome) return <PageSkeleton />
  if (outcome === 'passed') return children
  return (
    <main className="grid min-h-dvh place-content-center">
      <ErrorState
        title="We could not check your sign-in"
        safe="You are still signed in."
        advice="Check your internet connection and try again."
        onRetry={retry}
      />
    </main>
  )
}

function useSecondFactor(userId: string | undefined) {
  const [checked, setChecked] = useState<{ userId: string; outcome: Outcome }>()

  const check = useCallback(async (id: string, isCurrent: () => boolean) => {
    const outcome = await checkSecondFactor(id)
    if (isCurrent()) setChecked({ userId: id, outcome })
  }, [])

  useEffect(() => {
    if (!userId) return
    let current = true
    void check(userId, () => current)
    return () => {
      current = false
    }
  }, [userId, check])

  return {
    // The answer for the last user says nothing about this one.
    outcome: checked?.userId === userId ? checked?.outcome : undefined,
    retry: () => userId && check(userId, () => true),
  }
}
