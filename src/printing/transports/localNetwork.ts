/*
 * Printers in the network speak without encryption, and browsers keep pages that came encrypted from all that does. Some
 * make an exception for devices in the same network, and ask their user once.
 */

export const isSecurePage = (): boolean => globalThis.location?.protocol === 'https:'

/** Goes along with such a request. The types of the platform don't know it yet. */
export const IN_THE_NETWORK = { targetAddressSpace: 'local' } as RequestInit

/** Whether a page like this one gets to a printer in the network at all. */
export const canReachNetwork = (): boolean =>
  !isSecurePage() || 'targetAddressSpace' in (globalThis.Request?.prototype ?? {})

/** Null in browsers that don't ask. */
async function permission(): Promise<PermissionState | null> {
  try {
    return (await navigator.permissions.query({ name: 'local-network-access' as PermissionName })).state
  } catch {
    return null
  }
}

/** Why no printer in the network answers this page, and what to do about it. Empty where that lies with the printer. */
export async function networkHint(): Promise<string> {
  if (!canReachNetwork()) {
    return 'This browser keeps secure pages from printers in the network: choose “Print dialog” in Terminal Settings.'
  }
  // Its user has said no once, and the browser doesn't ask again.
  return isSecurePage() && (await permission()) === 'denied'
    ? 'This browser keeps the page from the local network: allow it beside the address.'
    : ''
}

/** Time to find the browser's question, read it and answer. */
const QUESTION_MS = 60_000

/** Lets the browser ask its question, for which no print would wait long enough. */
export async function askForNetwork(address: string): Promise<void> {
  if (!isSecurePage() || (await permission()) !== 'prompt') return
  const signal = AbortSignal.timeout(QUESTION_MS)
  await fetch(`http://${address}/`, { mode: 'no-cors', signal, ...IN_THE_NETWORK }).catch(() => {})
}
