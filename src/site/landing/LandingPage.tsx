import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/session/AuthProvider'
import { SiteInApplication } from '../SiteInApplication'
import { Landing } from './Landing'

/** The first page of the site inside the application: after signing out, and where a host has no page of its own for it. */
export default function LandingPage() {
  const { user, loading } = useAuth()
  const navigate = useNavigate()
  const isSignedIn = !loading && user !== null

  useEffect(() => {
    if (isSignedIn) navigate('/dashboard', { replace: true })
  }, [isSignedIn, navigate])

  return (
    <SiteInApplication>
      <Landing />
    </SiteInApplication>
  )
}
