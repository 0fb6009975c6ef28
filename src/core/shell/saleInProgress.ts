import { getShellBridge } from './bridge'

/** Lets the shell know when it must not restart or update itself. */
export async function notifySaleInProgress(inProgress: boolean): Promise<void> {
  try {
    await getShellBridge()?.setSaleInProgress?.(inProgress)
  } catch {
    // The sale goes on whether or not the shell listens.
  }
}
