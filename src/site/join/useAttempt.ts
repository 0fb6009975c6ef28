import { useState } from 'react'
import { guestText } from './customerAppApi'

/** One request at a time, with what went wrong in the last. */
export function useAttempt() {
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()

  async function attempt(work: () => Promise<void>): Promise<void> {
    setBusy(true)
    setProblem(undefined)
    try {
      await work()
    } catch (error) {
      setProblem(guestText(error))
    } finally {
      setBusy(false)
    }
  }

  return { busy, problem, setProblem, attempt }
}
