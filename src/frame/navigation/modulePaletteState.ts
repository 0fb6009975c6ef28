const OPEN_EVENT = 'tillora:open-module-palette'

/** Opens the palette from anywhere in the frame. */
export const openModulePalette = () => ({ open: () => window.dispatchEvent(new Event(OPEN_EVENT)) })

export function onOpenModulePalette(listener: () => void): () => void {
  window.addEventListener(OPEN_EVENT, listener)
  return () => window.removeEventListener(OPEN_EVENT, listener)
}
