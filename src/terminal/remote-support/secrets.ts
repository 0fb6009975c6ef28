/** Where somebody types what nobody may see. PIN fields carry the attribute. */
export const SECRET_FIELDS = '[data-secret], input[type="password"]'

/** The finger that has typed the last digit still rests where it was. */
const CALM_MS = 500

/**
 * Says whether a PIN pad or a password field is open, at first and at each change. Digits show in keys that are pressed and
 * in where fingers are, so whoever watches the page must see none of it meanwhile. Returns how to stop.
 */
export function watchSecrets(tell: (isOpen: boolean) => void): () => void {
  let told: boolean | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  function say(isOpen: boolean): void {
    if (told === isOpen) return
    told = isOpen
    tell(isOpen)
  }
  function look(): void {
    const isOpen = document.querySelector(SECRET_FIELDS) !== null
    if (isOpen || told === undefined) {
      clearTimeout(timer)
      timer = undefined
      say(isOpen)
    } else if (told) {
      timer ??= setTimeout(say, CALM_MS, false)
    }
  }
  const observer = new MutationObserver(look)
  observer.observe(document.documentElement, {
    subtree: true,
    childList: true,
    attributeFilter: ['type', 'data-secret'],
  })
  look()
  return () => {
    observer.disconnect()
    clearTimeout(timer)
  }
}
