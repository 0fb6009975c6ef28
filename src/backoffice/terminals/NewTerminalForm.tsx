import { useQuery } from '@tanstack/react-query'
import { activeBranchesOf } from '@/core/companyBranches'
import { useAuth } from '@/core/session/AuthProvider'
import { markOnboardingStep } from '@/frame/onboarding/checklist'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { DialogBody, DialogFooter } from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import { createTerminal, type IssuedCredentials, type TerminalKind } from './terminals'

const KINDS = [
  { value: 'pos', label: 'POS Terminal (staffed till)' },
  { value: 'kiosk', label: 'Self-Service Kiosk (customer-facing)' },
] as const

const HINTS: Record<TerminalKind, string> = {
  pos: 'Staffed point-of-sale till operated by a cashier or waiter.',
  kiosk:
    'Customer-facing self-order screen. Cash payments print a voucher to be paid at a manned POS. Open it in the browser’s kiosk mode, with the shortcut from the store’s Customer Display page.',
}

interface NewTerminalFormProps {
  tenantId: string
  mayManageAt: (branchId: string) => boolean
  branchId: string
  onBranchChange: (id: string) => void
  kind: TerminalKind
  onKindChange: (kind: TerminalKind) => void
  onIssued: (credentials: IssuedCredentials) => void
}

export function NewTerminalForm(props: NewTerminalFormProps) {
  const { tenantId, mayManageAt, branchId, onBranchChange, kind, onKindChange, onIssued } = props
  const { user } = useAuth()
  const branches = useQuery(activeBranchesOf(tenantId))
  const choices = (branches.data ?? []).filter(({ id }) => mayManageAt(id))
  // Where there is one branch, nobody has to choose it.
  const branch = choices.length === 1 ? choices[0] : choices.find(({ id }) => id === branchId)
  const creation = useSave(() => createTerminal(branch!, kind), {
    success: `${kind === 'kiosk' ? 'Kiosk' : 'Terminal'} created with login credentials`,
    failure: 'Failed to create terminal',
    // It may have been made, and only the answer lost: then it stands in the list, and a reset gives its password.
    refresh: ['terminals'],
    onSaved(credentials) {
      onIssued(credentials)
      if (user) void markOnboardingStep(user.id, 'configure_payments')
    },
  })
  const action = kind === 'kiosk' ? 'Create Kiosk' : 'Create Terminal'

  return (
    <>
      <DialogBody className="grid gap-4">
        <Field label="Branch">
          {(aria) => (
            <SearchSelect
              {...aria}
              placeholder="Select a branch"
              disabled={!branches.data || creation.isPending}
              value={branch?.id ?? ''}
              onValueChange={onBranchChange}
              options={choices.map(({ id, name, code, is_demo }) => ({
                value: id,
                label: name,
                detail: is_demo ? 'Demo' : code,
              }))}
            />
          )}
        </Field>
        {branches.isError && (
          <Alert
            variant="destructive"
            title="The branches could not be loaded"
            actions={
              <Button variant="outline" size="sm" onClick={() => branches.refetch()}>
                Try again
              </Button>
            }
          />
        )}
        <Field label="Device Type" hint={HINTS[kind]}>
          {(aria) => (
            <Select
              {...aria}
              options={KINDS}
              value={kind}
              onValueChange={onKindChange}
              disabled={creation.isPending}
            />
          )}
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button disabled={!branch || creation.isPending} onClick={() => creation.mutate()}>
          {creation.isPending ? 'Creating...' : action}
        </Button>
      </DialogFooter>
    </>
  )
}
