import { ServerFunctionError } from '@/core/serverFunctions'
import { isEasyPin } from '@/shared/easyPin'

/** A new login code: four digits that nobody would try first. */
export function generateStaffPin(): string {
  for (;;) {
    const pin = String(crypto.getRandomValues(new Uint32Array(1))[0]! % 10_000).padStart(4, '0')
    if (!isEasyPin(pin)) return pin
  }
}

export const isPinTaken = (error: unknown): boolean =>
  error instanceof ServerFunctionError && error.reply.code === 'PIN_TAKEN'

/** Of a company's 1,500 people every seventh has the number that was drawn. */
const DRAWS = 20

/** Gives a code that nobody has typed: where it is taken, another one is drawn. Returns the one that was given. */
export async function giveDrawnPin(
  give: (pin: string) => Promise<unknown>,
  first = generateStaffPin(),
): Promise<string> {
  let pin = first
  for (let draw = 1; ; draw++) {
    try {
      await give(pin)
      return pin
    } catch (error) {
      if (!isPinTaken(error) || draw === DRAWS) throw error
      pin = generateStaffPin()
    }
  }
}
