/*
 * Mounts `useFollowKind` in a component that prints the current path, and steers it through the
 * `kind` and `isBusy` props alone. The hook compares `kind` with the session in localStorage, so
 * that session is written anew before each test. The path shows where the till was led, and the
 * stored session shows what a restart would find.
 */
import { render, screen } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { beforeEach, expect, it } from 'vitest'
import { readTerminalSession, type TerminalKind, writeTerminalSession } from '@/device/terminalSession'
import { useFollowKind } from './useFollowKind'

const session = { terminal_id: 't1', branch_id: 'b1', kind: 'pos' as const }
beforeEach(() => {
  localStorage.clear()
  writeTerminalSession(session)
})

function Terminal({ kind, isBusy }: { kind?: TerminalKind; isBusy?: boolean }) {
  useFollowKind(kind, isBusy)
  return <p>{useLocation().pathname}</p>
}

const at = (terminal: React.ReactElement) => <MemoryRouter initialEntries={['/pos']}>{terminal}</MemoryRouter>

it('makes a price checker of a till once its customer is served, and a till again', async () => {
  const { rerender } = render(at(<Terminal kind="lookup" isBusy />))
  // A move that must not happen cannot be awaited. Without this pause the check would pass before
  // a wrong move had had its time.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(screen.getByText('/pos')).toBeVisible()

  // Only `isBusy` changes here, which is enough to run the hook's effect again.
  rerender(at(<Terminal kind="lookup" />))
  expect(await screen.findByText('/lookup')).toBeVisible()
  // The next start leads there too.
  expect(readTerminalSession()).toMatchObject({ terminal_id: 't1', kind: 'lookup' })

  rerender(at(<Terminal kind="pos" />))
  expect(await screen.findByText('/pos')).toBeVisible()
})

it('leaves a till alone that somebody has launched in his own name', async () => {
  writeTerminalSession({ ...session, admin_takeover: true })
  render(at(<Terminal kind="lookup" />))
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(screen.getByText('/pos')).toBeVisible()
})
