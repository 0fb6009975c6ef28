import { useEffect, useEffectEvent, useState } from 'react'

/*
 * What stood on a page when the sign-in of its person ended. It is kept in the memory of the page and nowhere else, for
 * nobody knows what was typed: who signs in next doesn't get it, and a reload forgets it.
 */

const drafts = new Map<string, unknown>()
let owner: string | null = null
let isSignedIn = false

/** Told before the pages of somebody who is signed out go. Null is nobody. */
export function notePerson(userId: string | null): void {
  isSignedIn = userId !== null
  if (!userId || userId === owner) return
  owner = userId
  drafts.clear()
}

/** Names work on a page, wherever else its person has been meanwhile. */
export function placeOf(...work: (string | null | undefined)[]): string {
  const { pathname, search } = window.location
  return [pathname, new URLSearchParams(search).get('tab'), ...work].join(' ')
}

/** Whoever leaves a page by himself has been asked about it. */
export function keepDraft(place: string, draft: unknown): void {
  if (owner && !isSignedIn) drafts.set(place, draft)
}

export const findDraft = <Draft>(place: string) => drafts.get(place) as Draft | undefined

export const forgetDraft = (place: string): void => void drafts.delete(place)

/** A state for work that is no record's form, null while there is none. */
export function useDraft<Draft>(...name: (string | null | undefined)[]) {
  const [place] = useState(() => placeOf(...name))
  const [draft, setDraft] = useState<Draft | null>(() => findDraft<Draft>(place) ?? null)
  const keep = useEffectEvent(() => {
    if (draft) keepDraft(place, draft)
  })
  useEffect(() => {
    forgetDraft(place)
    return () => keep()
  }, [place])
  return [draft, setDraft] as const
}
