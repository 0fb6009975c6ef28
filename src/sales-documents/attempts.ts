import { newId } from '@/shared/ids'

const ids = new Map<string, string>()

/**
 * Makes a document under an id that stays until it is answered: who presses once more after a lost answer gets the same
 * document, and not a second one. `what` names the step and what it is taken for.
 */
export async function attempt<Made>(what: string, make: (id: string) => Promise<Made>): Promise<Made> {
  const id = ids.get(what) ?? newId()
  ids.set(what, id)
  const made = await make(id)
  ids.delete(what)
  return made
}
