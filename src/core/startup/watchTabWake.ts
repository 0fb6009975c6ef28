/** Runs the action each time the page comes back into view. Returns what ends the watch. */
export function watchTabWake(onWake: () => void): () => void {
  let slept = false
  const onChange = () => {
    if (document.visibilityState === 'hidden') {
      slept = true
    } else if (slept) {
      slept = false
      onWake()
    }
  }
  document.addEventListener('visibilitychange', onChange)
  return () => document.removeEventListener('visibilitychange', onChange)
}
