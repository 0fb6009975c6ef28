interface Review {
  enabled: boolean
  valid_until: string
  locked_until: string | null
}

/** Ended by its day, it is still there to be disabled. */
export function reviewStateOf({ enabled, valid_until, locked_until }: Review, now: number) {
  const isExpired = new Date(valid_until).getTime() <= now
  return {
    state: enabled ? (isExpired ? 'Expired' : 'Active') : 'Disabled',
    isLocked: locked_until !== null && new Date(locked_until).getTime() > now,
  }
}
