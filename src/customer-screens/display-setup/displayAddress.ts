import { getPublicOrigin } from '@/auth/publicOrigin'

/** Where a customer display opens for the till with this pairing code. */
export const displayAddress = (code: string): string =>
  `${getPublicOrigin()}/customer-display?pair=${encodeURIComponent(code)}`
