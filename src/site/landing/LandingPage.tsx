import { useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/core/session/AuthProvider'
import { SiteInApplication } from '@/core/site/SiteInApplication'
import { Landing } from './Landing'

/** The first page of the site inside the application: after signing out, and where a host has no page of its own for it. */
export default function LandingPage() {
  const { user, loading } = useAuth()
  const navigate = useNavigate()
  const isSignedIn = !loading && user !== null

  useEffect(() => {
    if (isSignedIn) navigate('/dashboard', { replace: true })
  }, [isSignedIn, navigate])

  // When the address changed, this page wasn't there yet for the browser to find the section.
  const { hash } = useLocation()
  useEffect(() => {
    document.getElementById(hash.slice(1))?.scrollIntoView()
  }, [hash])

  return (
    <SiteInApplication>
      <Landing />
    </SiteInApplication>
  )
}
