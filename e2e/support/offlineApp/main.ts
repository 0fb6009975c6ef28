/*
 * Puts BUILD in the heading, registers the service worker and starts the version check; the screen
 * module is fetched only on a click.
 */
import { registerServiceWorker } from '@/core/serviceWorker/registration'
import { startVersionCheck } from '@/core/versions/versionCheck'

declare const BUILD: string

document.querySelector('h1')!.textContent = BUILD
document.querySelector('button')!.addEventListener('click', async () => {
  const { screen } = await import('./screen')
  document.querySelector('p')!.textContent = screen
})
registerServiceWorker()
startVersionCheck()
