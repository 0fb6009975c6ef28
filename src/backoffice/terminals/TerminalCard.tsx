import { KeyRound, Play, Power, Settings, Trash2 } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { Tooltip } from '@/ui/layers/Tooltip'
import { Card } from '@/ui/page/Card'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { deleteTerminal, kindOf, setTerminalActive, type Terminal, whoSells } from './terminals'
import { useLaunch } from './useLaunch'

interface TerminalCardProps {
  terminal: Terminal
  mayManage: boolean
  mayLaunch: boolean
  isResetting: boolean
  onReset: () => void
}

export function TerminalCard({ terminal, mayManage, mayLaunch, isResetting, onReset }: TerminalCardProps) {
  const card = useRef<HTMLLIElement>(null)
  const launch = useLaunch()
  const { open } = useOpenRecord()
  const { id, terminal_code: code, is_active: isActive, username, last_login_at: lastLogin } = terminal
  const activation = useSave(() => setTerminalActive(id, !isActive), {
    success: isActive ? 'Terminal deactivated' : 'Terminal activated',
    failure: 'Failed to update terminal',
    refresh: ['terminals'],
  })
  const deletion = useSave(() => deleteTerminal(id), {
    success: 'Terminal deleted successfully',
    failure: 'Failed to delete terminal',
    refresh: ['terminals'],
    // The card goes, and the focus would go with it.
    onSaved: () => card.current?.parentElement?.focus(),
  })

  async function changeState() {
    const isAgreed =
      !isActive ||
      (await confirm({
        title: `Deactivate ${code}?`,
        consequence: [
          whoSells(terminal),
          'Whoever works on it is signed out and can’t go on.',
          'To bring it back, activate it here; then a manager signs it in on the device, with its password.',
        ]
          .filter(Boolean)
          .join(' '),
        action: 'Deactivate',
      }))
    if (isAgreed) activation.mutate()
  }

  async function remove() {
    const isAgreed = await confirm({
      title: 'Delete Terminal',
      consequence: (
        <>
          <p>Are you sure you want to delete this terminal? This action cannot be undone.</p>
          <p className="mt-2 text-foreground">
            <span className="font-medium">{code}</span> {isActive && whoSells(terminal)}
          </p>
        </>
      ),
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate()
  }

  return (
    <li ref={card}>
      <Card className="flex h-full flex-col gap-3 p-4">
        <div className="flex items-start justify-between gap-2">
          <div className="min-w-0">
            <h2 className="wrap-anywhere font-semibold text-base leading-6">{code}</h2>
            <div className="mt-1 flex gap-1.5">
              <State>{isActive ? 'Active' : 'Inactive'}</State>
              {kindOf(terminal) === 'kiosk' && <State tone="info">Kiosk</State>}
            </div>
          </div>
          {mayManage && (
            <div className="-mt-1 -mr-2 flex shrink-0">
              <Tooltip content="Terminal Settings">
                <Button
                  variant="ghost"
                  size="icon"
                  aria-label={`Settings of ${code}`}
                  onClick={() => open(id)}
                >
                  <Settings />
                </Button>
              </Tooltip>
              <Tooltip content="Reset Password">
                <Button
                  variant="ghost"
                  size="icon"
                  aria-label={`Reset Password of ${code}`}
                  // Disabled, it would lose the focus before the dialog can note where that was.
                  aria-disabled={isResetting}
                  className="aria-disabled:opacity-50"
                  onClick={() => isResetting || onReset()}
                >
                  <KeyRound />
                </Button>
              </Tooltip>
              <Button
                variant="ghost"
                size="icon"
                aria-label={`Delete ${code}`}
                className="text-muted-foreground hover:text-destructive"
                onClick={remove}
              >
                <Trash2 />
              </Button>
            </div>
          )}
        </div>
        <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
          <Fact name="Branch">{terminal.branches.name}</Fact>
          <Fact name="Username">{username || 'N/A'}</Fact>
          {lastLogin && <Fact name="Last login">{dateTime(lastLogin)}</Fact>}
        </dl>
        <div className="mt-auto flex gap-2 [&>*]:flex-1">
          {mayLaunch && (
            <Button
              variant="outline"
              size="sm"
              aria-label={`Launch ${code}`}
              disabled={!isActive}
              onClick={() => launch(terminal)}
            >
              <Play /> Launch
            </Button>
          )}
          {mayManage && (
            <Button
              variant="outline"
              size="sm"
              aria-label={`${isActive ? 'Deactivate' : 'Activate'} ${code}`}
              onClick={changeState}
            >
              <Power /> {isActive ? 'Deactivate' : 'Activate'}
            </Button>
          )}
        </div>
      </Card>
    </li>
  )
}

function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <>
      <dt className="text-muted-foreground">{name}</dt>
      <dd className="wrap-anywhere select-text">{children}</dd>
    </>
  )
}
