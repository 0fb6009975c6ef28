/** Where the live news is lost, a waiting customer is found this much later. */
export const READ_AGAIN_MS = 30_000
