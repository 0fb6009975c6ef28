let context: AudioContext | null = null

/** Null where the browser has no sound, or doesn't allow it yet. */
export function getAlertAudioContext(): AudioContext | null {
  try {
    context ??= new AudioContext()
    if (context.state === 'suspended') void context.resume().catch(() => {})
    return context
  } catch {
    return null
  }
}
