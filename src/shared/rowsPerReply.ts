/** The backend cuts every reply off here, without a word. */
export const ROWS_PER_REPLY = 1000
