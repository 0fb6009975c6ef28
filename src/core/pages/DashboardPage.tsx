/*
 * Shows who is signed in and the company and branch in context, with a button to sign out. The
 * user and role come from the session, the names from the portal context; both are gathered into
 * one record, which the markup turns into a list.
 */
import { LogOut, UserRound } from 'lucide-react'
import { Button } from '@/ui/Button'
import { Card, CardContent } from '@/ui/Card'
import { PageHeader } from '@/ui/PageHeader'
import { usePortalContext } from '../portal/PortalProvider'
import { useAuth } from '../session/AuthProvider'

/** Who is signed in, and where they work. */
export default function DashboardPage() {
  const { user, userRole, signOut } = useAuth()
  const { context } = usePortalContext()
  // The keys are the labels on screen and their order is the order shown. A missing company or
  // branch name reads as all of them, and a role like 'shop_manager' becomes 'shop manager'.
  const facts = {
    'Signed in as': user?.email,
    Role: userRole?.replaceAll('_', ' ') ?? 'No role assigned',
    Company: context.customerName ?? 'All companies',
    Branch: context.branchName ?? 'All branches',
  }

  return (
    <main className="mx-auto grid max-w-3xl gap-6 p-4 sm:p-6">
      <PageHeader
        title={context.branchName ?? context.customerName ?? 'Tillora'}
        icon={<UserRound />}
        actions={
          <Button variant="outline" onClick={signOut}>
            <LogOut /> Sign out
          </Button>
        }
      />
      <Card>
        <CardContent>
          <dl className="grid gap-3 sm:grid-cols-[10rem_1fr]">
            {Object.entries(facts).map(([name, value]) => (
              <div key={name} className="contents">
                <dt className="text-muted-foreground max-sm:-mb-2.5">{name}</dt>
                <dd className="font-medium">{value}</dd>
              </div>
            ))}
          </dl>
        </CardContent>
      </Card>
    </main>
  )
}
