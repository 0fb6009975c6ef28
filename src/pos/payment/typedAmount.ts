import { isTypedNumber } from '@/ui/fields/numberText'

/** No sale comes near ten million rand; what is longer was scanned, or a key got stuck. */
const TOO_LONG = /^\d{8}/

/** Decimals of an amount in rand. */
export const CENTS = 2
/** Decimals of a weight in kilograms or a volume in litres. */
export const GRAMS = 3

/** Whether a text may stand in a field for money, or for a weight, while it is being typed. */
export const isAmount = (text: string, decimals = CENTS): boolean =>
  isTypedNumber(text, decimals, false) && !TOO_LONG.test(text)
