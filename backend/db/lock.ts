import { linkSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { StartError } from '../startError'

interface Holder {
  pid: number
  since: number
}

/** The folder belongs to a running process. */
export class FolderInUseError extends StartError {}

const heldHere = new Set<string>()

/**
 * Takes a lock file and returns the function that gives it back. The embedded database doesn't guard its
 * folder, and two processes on one folder destroy it.
 */
export function takeLock(file: string): () => void {
  while (!create(file)) {
    const found = readLock(file)
    const holder = parseHolder(found)
    if (holder && isRunning(file, holder)) {
      throw new FolderInUseError(
        `It is in use by process ${holder.pid} since ${new Date(holder.since).toISOString()}.`,
      )
    }
    removeStale(file, found)
  }
  heldHere.add(file)
  const release = () => {
    if (!heldHere.delete(file)) return
    process.off('exit', release)
    rmSync(file, { force: true })
  }
  process.on('exit', release)
  return release
}

/** The file appears with its content, so nobody reads it half written and takes it for a stale one. */
function create(file: string): boolean {
  const draft = `${file}.new-${process.pid}`
  writeFileSync(draft, JSON.stringify({ pid: process.pid, since: Date.now() } satisfies Holder))
  try {
    linkSync(draft, file)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  } finally {
    rmSync(draft, { force: true })
  }
}

function readLock(file: string): string | null {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return null
  }
}

function parseHolder(text: string | null): Holder | null {
  try {
    const holder = JSON.parse(text ?? '') as Holder
    return Number.isInteger(holder.pid) && Number.isFinite(holder.since) ? holder : null
  } catch {
    return null
  }
}

function isRunning(file: string, { pid, since }: Holder): boolean {
  // In a container the next process often gets the id of the one that crashed.
  if (pid === process.pid) return heldHere.has(file)
  const bootedAt = Date.now() - uptime() * 1000
  return since >= bootedAt && processExists(pid)
}

export function processExists(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

/** Two starts may find the same stale lock; the slower one must not take away what the quicker one just wrote. */
function removeStale(file: string, found: string | null): void {
  const aside = `${file}.${process.pid}`
  try {
    renameSync(file, aside)
  } catch {
    return
  }
  if (readLock(aside) === found) rmSync(aside)
  else renameSync(aside, file)
}
