let context: AudioContext | null = null

/**
 * Browsers let a page sound once somebody has touched it. Safari's wants to be asked during the touch, and takes the
 * sound away again while a call comes in or the screen is locked.
 */
function wake(): void {
  if (context && context.state !== 'running') void context.resume().catch(() => {})
}

/** Null where the browser has no sound. */
export function getAlertAudioContext(): AudioContext | null {
  try {
    if (!context) {
      context = new AudioContext()
      for (const touch of ['pointerup', 'click', 'keydown']) window.addEventListener(touch, wake, true)
    }
    wake()
    return context
  } catch {
    return null
  }
}

/** Whether a sound would be heard now. Where there is none, no touch would help. */
export const canSound = (): boolean => {
  const audio = getAlertAudioContext()
  return audio === null || audio.state === 'running'
}

/** Hears when that changes. */
export function onSoundChange(listener: () => void): () => void {
  const audio = getAlertAudioContext()
  audio?.addEventListener('statechange', listener)
  return () => audio?.removeEventListener('statechange', listener)
}
