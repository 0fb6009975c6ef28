/** A page that nobody sees draws no frames, and a device without a screen knows none. */
const FRAME_LIMIT_MS = 100

/** Runs work when the screen has been drawn, so that it holds up nobody who looks at it. */
export function afterPaint(work: () => void): void {
  let isDone = false
  const run = () => {
    if (!isDone) work()
    isDone = true
  }
  globalThis.requestAnimationFrame?.(() => setTimeout(run))
  setTimeout(run, FRAME_LIMIT_MS)
}
