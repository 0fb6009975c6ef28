import { backendClient } from '../backendClient'

/** What is being asked at this moment. No answer is kept: a role may be taken away. */
const asked = new Map<string, Promise<string | null>>()

/** Lets others who want to know somebody's role meanwhile share an answer that holds it. */
export function shareRole(userId: string, answer: Promise<string | null>): void {
  asked.set(userId, answer)
  const forget = () => {
    if (asked.get(userId) === answer) asked.delete(userId)
  }
  answer.then(forget, forget)
}

/** Somebody's role, by the backend's own word. Null for who has none, and for a stranger. */
export async function roleNow(userId: string): Promise<string | null> {
  // The parts of a page begin together, and one of them may be about to ask for more than the role.
  await null
  if (!asked.has(userId)) shareRole(userId, askForRole(userId))
  return asked.get(userId)!
}

async function askForRole(userId: string): Promise<string | null> {
  const { data, error } = await backendClient.from('user_roles').select('role').eq('user_id', userId)
  if (error) throw error
  return data[0]?.role ?? null
}
