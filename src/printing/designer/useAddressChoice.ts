import { useNavigate, useSearchParams } from 'react-router'

/**
 * What is chosen stands in the address, and each choice is a step: the form that it takes away asks first whether its
 * changes may go.
 */
export function useAddressChoice<Choice extends string>(
  name: string,
  choices: readonly [Choice, ...Choice[]],
) {
  const [query] = useSearchParams()
  const navigate = useNavigate()
  const chosen = choices.find((choice) => choice === query.get(name)) ?? choices[0]
  function choose(choice: Choice) {
    if (choice === chosen) return
    const next = new URLSearchParams(query)
    next.set(name, choice)
    void navigate({ search: `${next}` }, { preventScrollReset: true })
  }
  return [chosen, choose] as const
}
