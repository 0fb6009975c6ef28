/*
 * Asks before the terminal session is ended, and calls `exitToDashboard` with the current till
 * once "Exit Terminal" is chosen.
 */
import { Question } from '../till/Question'
import { useTill } from '../till/useTill'
import { exitToDashboard } from './exitToDashboard'

export function ExitTerminalQuestion() {
  const till = useTill()
  return (
    <Question
      name="exitTerminal"
      title="Exit Terminal Session?"
      answers={[{ label: 'Exit Terminal', onChoose: () => exitToDashboard(till) }]}
    >
      <p>This will end your current terminal session and return to the dashboard.</p>
    </Question>
  )
}
