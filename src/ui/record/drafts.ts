/*
 * What stood in a form when the sign-in of its person ended. It is kept in the memory of the page and nowhere else, for
 * nobody knows what was typed: who signs in next doesn't get it, and a reload forgets it.
 */

interface Draft {
  /** Of a new record: a repeat after a lost answer adds nothing. */
  id: string
  typed: Record<string, unknown>
  before: Record<string, unknown>
}

const drafts = new Map<string, Draft>()
let owner: string | null = null
let isSignedIn = false

/** Told before the pages of somebody who is signed out go. Null is nobody. */
export function notePerson(userId: string | null): void {
  isSignedIn = userId !== null
  if (!userId || userId === owner) return
  owner = userId
  drafts.clear()
}

/** Whoever leaves a form by himself has been asked about it. */
export function keepDraft(form: string, draft: Draft): void {
  if (owner && !isSignedIn) drafts.set(form, draft)
}

export const findDraft = (form: string): Draft | undefined => drafts.get(form)

export const forgetDraft = (form: string): void => void drafts.delete(form)
