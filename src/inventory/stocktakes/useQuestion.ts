import { useCallback, useState } from 'react'

interface Asked<About, Answer> {
  about: About
  answer: (answer: Answer) => void
}

/** Lets a rule ask the user in the middle of its work: the page draws `asked` as a dialog, and the rule waits. */
export function useQuestion<About, Answer>() {
  const [asked, setAsked] = useState<Asked<About, Answer> | null>(null)
  const ask = useCallback(
    (about: About) =>
      new Promise<Answer>((resolve) =>
        setAsked({
          about,
          answer(answer) {
            setAsked(null)
            resolve(answer)
          },
        }),
      ),
    [],
  )
  return { asked, ask }
}
