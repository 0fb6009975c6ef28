import { useAuth } from '@/core/session/AuthProvider'
import { Button } from '@/ui/Button'
import { Card } from '@/ui/page/Card'
import { PageHeading } from '@/ui/page/PageHeading'

interface RoleProblemProps {
  title: string
  text: string
  canRefresh?: boolean
}

/** For a signed-in user whose role opens no back office. */
export function RoleProblem({ title, text, canRefresh }: RoleProblemProps) {
  const { signOut } = useAuth()
  return (
    <main className="grid min-h-dvh place-content-center p-4">
      <Card className="max-w-md space-y-4 p-6 text-center">
        <PageHeading className="font-semibold text-lg">{title}</PageHeading>
        <p className="text-balance text-muted-foreground">{text}</p>
        <div className="flex justify-center gap-2">
          {canRefresh && <Button onClick={() => window.location.reload()}>Refresh</Button>}
          <Button variant="outline" onClick={signOut}>
            Sign Out
          </Button>
        </div>
      </Card>
    </main>
  )
}
