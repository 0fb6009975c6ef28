import { money } from '@/shared/officeText'
import { z } from '@/shared/zod'

export const nameField = z.string().check(z.trim(), z.minLength(1, 'Enter a name'))

/** A number whose emptied field stands for another one. */
export const orElse = (fallback: number) =>
  z.pipe(
    z.nullable(z.number()),
    z.transform((typed: number | null) => typed ?? fallback),
  )

export const TOO_MANY = 'Enter no more than the maximum'

/** What a choice adds to a price: +R5.00. */
export const adjustmentText = (amount: number): string => `${amount > 0 ? '+' : ''}${money(amount)}`
