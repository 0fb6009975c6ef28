import { useQueryClient } from '@tanstack/react-query'
import { FlaskConical } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'
import { BranchSandboxToggle } from './BranchSandboxToggle'
import { SANDBOX_KEY, useSandboxBranch } from './useSandboxBranch'

export function SandboxHeaderControl() {
  const { isGlobalAdmin } = usePortalContext()
  const branch = useSandboxBranch()
  const queryClient = useQueryClient()
  if (!isGlobalAdmin || !branch) return null
  const label = branch.is_sandbox ? 'Sandbox mode is ON for this branch' : 'Open sandbox / test controls'
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button
          variant="outline"
          size="sm"
          aria-label={label}
          title={label}
          className={cn(
            'max-md:px-2.5',
            branch.is_sandbox
              ? 'border-warning/40 bg-warning/15'
              : 'max-md:border-transparent max-md:bg-transparent',
          )}
        >
          <FlaskConical />
          <span className="max-2xl:hidden">Sandbox</span>
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" className="w-96">
        <BranchSandboxToggle
          key={branch.id}
          branchId={branch.id}
          branchName={branch.name}
          isSandbox={branch.is_sandbox}
          onChanged={() => void queryClient.invalidateQueries({ queryKey: [SANDBOX_KEY] })}
        />
      </PopoverContent>
    </Popover>
  )
}
