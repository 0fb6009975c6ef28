import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { callServerFunction } from '@/core/serverFunctions'
import { showDone, showProblem } from '../problem'

/**
 * Confirms the address of who comes from the mail of his sign-up, and gives it. The link opens nothing: who reads the mail may
 * not be the one who chose the password.
 */
export function useConfirmedEmail(): string | undefined {
  const [search, setSearch] = useSearchParams()
  const [email, setEmail] = useState<string>()
  const token = search.get('confirm')
  useEffect(() => {
    if (!token) return
    callServerFunction('confirm-email', { token }, { fallback: 'Your address could not be confirmed' })
      .then((reply) => {
        setEmail(reply.email)
        showDone('Your email address is confirmed. Sign in with your password.')
        // With the token gone, the page can be reloaded and shared. After a lost line, reloading tries again.
        setSearch({}, { replace: true })
      })
      .catch((error) => showProblem(error))
  }, [token, setSearch])
  return email
}
