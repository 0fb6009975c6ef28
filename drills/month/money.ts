/**
 * Turns cents into rands and back; adding 0 makes -0 plain 0, which matchers tell apart.
 */
export const rand = (cents: number) => Math.round(cents) / 100 + 0
export const cents = (rands: number | null | undefined) => Math.round(Number(rands ?? 0) * 100)
