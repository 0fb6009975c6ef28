/** Enough of an id to tell wallets apart. */
export const shortId = (id: string) => id.slice(0, 8)

/** "settlement_voucher" as people read it. */
export const inWords = (name: string) =>
  name.replaceAll('_', ' ').replace(/^./, (first) => first.toUpperCase())
