import { vi } from 'vitest'

/*
 * Test files that share a process share its packages, which take most of the time to load. Our own modules begin anew
 * with each file, and so do the page, its address and what the browser keeps.
 */
vi.resetModules()

if (typeof document !== 'undefined') {
  for (const element of [document.documentElement, document.body]) {
    for (const name of element.getAttributeNames()) element.removeAttribute(name)
  }
  document.head.replaceChildren()
  document.body.replaceChildren()
  history.replaceState(null, '', '/')
  localStorage.clear()
  sessionStorage.clear()
}
