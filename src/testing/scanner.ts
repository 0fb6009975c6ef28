import userEvent from '@testing-library/user-event'
import { vi } from 'vitest'

/** Types a code as a scanner does. However busy the machine is, no time passes between its keys, and much since any before. */
export async function scan(code: string): Promise<void> {
  const clock = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(Number.MAX_SAFE_INTEGER)
  // A bracket begins the name of a key, two of them are one.
  await userEvent.setup({ delay: null }).keyboard(`${code.replace(/[{[]/g, '$&$&')}{Enter}`)
  clock.mockRestore()
}
