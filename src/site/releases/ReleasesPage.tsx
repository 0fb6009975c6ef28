/*
 * Shows the release editor to operators and sends everybody else to the dashboard.
 */
import { Navigate } from 'react-router'
import { BackOfficeLayout } from '@/backoffice/frame/BackOfficeLayout'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { ReleaseEditor } from './ReleaseEditor'

export default function ReleasesPage() {
  const { userRole, loading } = useAuth()
  // The role may be unknown until the session has loaded; judging it now could send an operator
  // away.
  if (loading) return null
  if (!isOperatorRole(userRole)) return <Navigate to="/dashboard" replace />
  return (
    <BackOfficeLayout title="Releases" subtitle="Publish product updates to all users">
      <ReleaseEditor />
    </BackOfficeLayout>
  )
}
