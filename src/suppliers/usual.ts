/* Offices and the backend, which answers for tills, hold to the same. */

/** Where nobody has agreed on others. */
export const USUAL_TERMS = '30 days'

/** Offered first are those who got one of the company's last orders, and of these the latest. */
export const RECENT_ORDERS = 10
export const RECENT_SUPPLIERS = 5
