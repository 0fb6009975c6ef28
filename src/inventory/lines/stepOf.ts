import { RowChangedError } from '@/core/writes'

const CHECK_VIOLATION = '23514'

/**
 * The backend refuses what a document has left behind, such as another line once it is on its way. Then the screen is old,
 * and is read again.
 */
export const stepOf =
  <Input, Result>(take: (input: Input) => PromiseLike<Result>) =>
  async (input: Input): Promise<Result> => {
    try {
      return await take(input)
    } catch (error) {
      const { code, message } = error as { code?: string; message: string }
      throw code === CHECK_VIOLATION ? new RowChangedError(message) : error
    }
  }
