/*
 * Holds back the browser's install offer until a button asks for it, and tells whether the
 * application is installed. `install` is null whenever there is no offer to show.
 */
import { useEffect, useState } from 'react'
import { runsAsApp } from '../shell/runsAsApp'

interface InstallPromptEvent extends Event {
  prompt: () => Promise<unknown>
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>
}

/** The browser's own offer to install the application, kept for our button. It can be shown once. */
export function useInstallPrompt() {
  const [installed, setInstalled] = useState(runsAsApp)
  const [offer, setOffer] = useState<InstallPromptEvent | null>(null)

  useEffect(() => {
    const keep = (event: Event) => {
      // Keeps the browser from showing its own prompt.
      event.preventDefault()
      setOffer(event as InstallPromptEvent)
    }
    window.addEventListener('beforeinstallprompt', keep)
    return () => window.removeEventListener('beforeinstallprompt', keep)
  }, [])

  async function install() {
    if (!offer) return
    // Given up before the prompt opens, so a second click finds no offer to use again.
    setOffer(null)
    await offer.prompt()
    if ((await offer.userChoice).outcome === 'accepted') setInstalled(true)
  }

  return { installed, install: offer && install }
}
