import { createContext } from 'react'

/** The branch that head office has narrowed a report to, for files: they leave the page that says it. */
export const ChosenBranch = createContext<string | undefined>(undefined)
