/**
 * Opens a window for an address that has to be asked for first. Safari opens one only straight from a press, and tells
 * nobody when it doesn't: so it stands there empty until the address is known. Call it in the press itself.
 */
export async function openWhenKnown(ask: () => Promise<string | URL>): Promise<void> {
  const view = window.open('', '_blank')
  if (!view)
    throw new Error('Your browser has blocked the window. Allow pop-ups for this site, and try again.')
  // What it will show comes from elsewhere, and must not get at this page.
  view.opener = null
  try {
    view.location.replace(await ask())
  } catch (error) {
    view.close()
    throw error
  }
}

/** The server calls what stands there a file to keep, so this page stays. */
export function downloadAddress(address: string): void {
  const link = document.createElement('a')
  link.href = address
  link.download = ''
  link.click()
}
