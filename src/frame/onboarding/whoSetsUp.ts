const KEY = 'tillora-sets-up'

/** Who has opened a till here on the way through the set-up of a company. */
export const whoSetsUp = (): string | null => localStorage.getItem(KEY)

export function rememberWhoSetsUp(userId: string): void {
  try {
    localStorage.setItem(KEY, userId)
  } catch {
    // With a full store the way back is the one that everybody has.
  }
}

export const forgetWhoSetsUp = (): void => localStorage.removeItem(KEY)
