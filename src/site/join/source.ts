/** How the member came to us. */
export const SOURCE = 'receipt_qr'
