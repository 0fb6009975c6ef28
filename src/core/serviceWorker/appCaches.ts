/** Deletes what the application keeps for a start without a network. The next load fetches it anew. */
export async function clearAppCaches(): Promise<boolean> {
  try {
    const names = await caches.keys()
    await Promise.all(names.filter((name) => name.startsWith('tillora-')).map((name) => caches.delete(name)))
    return true
  } catch {
    return false
  }
}

/** Lets a new worker take over without waiting for the old one's pages to close. */
export async function activateWaitingWorker(): Promise<boolean> {
  // `serviceWorker.ready` would wait for ever where no worker was ever registered.
  const registration = await navigator.serviceWorker?.getRegistration()
  if (!registration) return false
  await registration.update().catch(() => {})
  registration.waiting?.postMessage({ type: 'SKIP_WAITING' })
  return true
}
