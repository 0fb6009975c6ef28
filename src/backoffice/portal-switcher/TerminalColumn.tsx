/*
 * Lists the terminals of the selected branch with their state, and launches one by leading to the
 * terminal sign-in. Until a branch is selected a note stands in its place, and on a phone the
 * column is hidden. The highlighted terminal is known only here; the parent just learns that a
 * launch has begun.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { cn } from '@/ui/cn'
import { Choice, Column, ColumnNote, Loaded } from './Column'
import { type BranchChoice, readTerminals, terminalState, terminalTitle } from './portalChoices'

/**
 * The keys are the exact words terminalState returns; a new state there needs a colour here.
 */
const DOTS = { Online: 'bg-success', Idle: 'bg-warning', Disabled: 'bg-muted-foreground' }

export function TerminalColumn({
  branch,
  onLaunched,
}: {
  branch: BranchChoice | null
  onLaunched: () => void
}) {
  return (
    <Column
      title={branch ? `Terminals — ${branch.name}` : 'Terminals'}
      className={branch ? undefined : 'max-md:hidden'}
    >
      {branch ? (
        <TerminalsOf key={branch.id} branch={branch} onLaunched={onLaunched} />
      ) : (
        <ColumnNote>Select a branch to view its terminals</ColumnNote>
      )}
    </Column>
  )
}

/**
 * Keyed by branch where it is drawn, so another branch gets a fresh instance and the old selection
 * is dropped.
 */
function TerminalsOf({ branch, onLaunched }: { branch: BranchChoice; onLaunched: () => void }) {
  const navigate = useNavigate()
  const [selectedId, setSelectedId] = useState<string>()
  const terminals = useQuery({
    queryKey: ['terminals-for-portal', branch.id],
    queryFn: () => readTerminals(branch.id),
  })

  // Closes the dialog before leaving the page. Terminal and branch travel in the router's state,
  // so they don't appear in the address.
  function launch(terminalCode: string) {
    onLaunched()
    navigate(TERMINAL_SIGN_IN, { state: { terminalCode, branchId: branch.id, branchName: branch.name } })
  }

  return (
    <Loaded query={terminals}>
      {(list) =>
        list.length === 0 ? (
          <ColumnNote>No terminals configured for this branch</ColumnNote>
        ) : (
          list.map((terminal) => {
            // The id marks the selection, while the code is what gets shown and handed to the
            // sign-in.
            const { id, terminal_code: code } = terminal
            const state = terminalState(terminal)
            return (
              <Choice
                key={id}
                title={terminalTitle(code)}
                line={
                  <>
                    {code} · <span className={cn('inline-block size-2 rounded-full', DOTS[state])} /> {state}
                  </>
                }
                hint="Double-click to launch terminal"
                isSelected={id === selectedId}
                onSelect={() => setSelectedId(id)}
                open={{ label: 'Launch terminal', run: () => launch(code) }}
              />
            )
          })
        )
      }
    </Loaded>
  )
}
