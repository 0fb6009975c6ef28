const RAND = new Intl.NumberFormat('en-ZA', { style: 'currency', currency: 'ZAR' })

/** Customers read prices as their phones write them. */
export const formatZar = (amount: number): string => RAND.format(amount)
