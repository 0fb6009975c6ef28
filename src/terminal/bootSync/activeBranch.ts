import { readTerminalSession } from '@/device/terminalSession'

const BRANCH_KEYS = ['pos.activeBranchId', 'activeBranchId']

const LOOK_EVERY_MS = 750

const WATCH_EVERY_MS = 2_000
/** Who hasn't signed in by then starts a sync by signing in. */
const WATCH_FOR_MS = 10 * 60_000

/** The branch that this device works for, as far as it knows. */
export function readActiveBranchId(): string | null {
  try {
    for (const key of BRANCH_KEYS) {
      const branchId = localStorage.getItem(key)
      if (branchId) return branchId
    }
  } catch {
    return null
  }
  return readTerminalSession()?.branch_id || null
}

export async function waitForBranch(limitMs: number): Promise<string | null> {
  const end = performance.now() + limitMs
  while (!readActiveBranchId() && performance.now() < end) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS))
  }
  return readActiveBranchId()
}

let watching = false

/** Calls back once, as soon as a branch is known, be it that another window has chosen it. */
export function whenBranchIsKnown(action: () => void): void {
  if (watching) return
  watching = true
  const started = performance.now()
  const look = () => {
    const isKnown = readActiveBranchId() !== null
    if (!isKnown && performance.now() - started < WATCH_FOR_MS) return
    watching = false
    clearInterval(timer)
    window.removeEventListener('storage', look)
    if (isKnown) action()
  }
  const timer = setInterval(look, WATCH_EVERY_MS)
  window.addEventListener('storage', look)
}
