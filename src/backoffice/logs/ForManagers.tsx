import { Lock } from 'lucide-react'
import type { ReactNode } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { managerLevel } from '@/device/staff/managerRights'
import { NoticeCard } from '@/frame/tabs/NoticeCard'

/** The row rules give others no line of the logs, and an empty log would say that nothing has happened. */
export function ForManagers({ children }: { children: ReactNode }) {
  const { userRole } = useAuth()
  if (userRole && managerLevel({ roles: [userRole], manager_permissions: [] }) === null) {
    return (
      <NoticeCard icon={Lock} title="Managers read this log" text="Ask your manager what you need to know." />
    )
  }
  return children
}
