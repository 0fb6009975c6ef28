import { backendClient } from '../backendClient'

/** A request may hang for minutes where a new one gets through, and what it brings then is old. */
const SHARED_FOR_MS = 2000

/** What is being asked at this moment. No answer is kept: a role may be taken away. */
const asked = new Map<string, { answer: Promise<string | null>; since: number }>()

/** Lets others who want to know somebody's role meanwhile share an answer that holds it. */
export function shareRole(userId: string, answer: Promise<string | null>): void {
  const question = { answer, since: performance.now() }
  asked.set(userId, question)
  const forget = () => {
    if (asked.get(userId) === question) asked.delete(userId)
  }
  answer.then(forget, forget)
}

/** Somebody's role, by the backend's own word. Null for who has none, and for a stranger. */
export async function roleNow(userId: string): Promise<string | null> {
  // The parts of a page begin together, and one of them may be about to ask for more than the role.
  await null
  const question = asked.get(userId)
  if (question && performance.now() - question.since < SHARED_FOR_MS) return question.answer
  const answer = askForRole(userId)
  shareRole(userId, answer)
  return answer
}

async function askForRole(userId: string): Promise<string | null> {
  const { data, error } = await backendClient.from('user_roles').select('role').eq('user_id', userId)
  if (error) throw error
  return data[0]?.role ?? null
}
