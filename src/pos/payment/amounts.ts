import { isTypedNumber } from '@/ui/numberText'

/** No sale comes near ten million rand; what is longer was scanned, or a key got stuck. */
const TOO_LONG = /^\d{8}/

/** Whether a text may stand in a field for money while it is being typed. */
export const isAmount = (text: string, allowDecimal = true): boolean =>
  isTypedNumber(text, allowDecimal ? 2 : 0, false) && !TOO_LONG.test(text)
