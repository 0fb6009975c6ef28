/*
 * What somebody may do is judged anew with every request, and a page learns of a change only by being refused. Whoever
 * meets a refusal says so here; an open page of the back office then reads its person's rights again.
 */
const listeners = new Set<() => void>()

export function noteRefusal(): void {
  for (const listener of listeners) listener()
}

/** Returns how to stop it. */
export function onRefusal(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
