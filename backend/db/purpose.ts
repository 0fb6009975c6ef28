import { StartError } from '../startError'

/** What a database was begun for. */
export type Purpose = 'demonstration' | 'business'

/** Everybody knows the demonstration's passwords, and it settles bills by itself: neither may ever become the other. */
export function refuseOther(found: Purpose, wanted: Purpose, place: string): void {
  if (found === wanted) return
  throw new StartError(
    wanted === 'business'
      ? `${place} holds the demonstration, whose passwords everybody knows. Choose an empty one.`
      : `${place} is in earnest use: "npm run serve" has begun it. The demonstration needs an empty one.`,
  )
}
