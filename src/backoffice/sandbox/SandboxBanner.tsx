/*
 * Shows a notice that new transactions are tagged as tests while the branch from useSandboxBranch
 * is a sandbox, and nothing when it isn't or there is no branch.
 */
import { FlaskConical } from 'lucide-react'
import { useSandboxBranch } from './useSandboxBranch'

export function SandboxBanner() {
  if (!useSandboxBranch()?.is_sandbox) return null
  return (
    <p
      role="status"
      className="flex items-center justify-center gap-2 border-b bg-warning/15 px-4 py-1.5 text-center font-medium text-sm"
    >
      <FlaskConical aria-hidden className="size-4 shrink-0 text-warning" />
      SANDBOX MODE — New transactions are tagged TEST. Use “Wipe sandbox rows only” to remove them without
      touching real data.
    </p>
  )
}
