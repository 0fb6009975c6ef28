import { RowChangedError } from '@/core/writes'

const CHECK_VIOLATION = '23514'

/** The backend refuses a step that a document has left behind: then the list on the screen is old and is read again. */
export const refusedStep = (error: { code: string; message: string }): unknown =>
  error.code === CHECK_VIOLATION ? new RowChangedError(error.message) : error
