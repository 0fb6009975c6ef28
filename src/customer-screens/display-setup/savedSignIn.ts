/** What this browser remembers of a terminal's sign-in, for the next start-up file. Never its password. */
interface SavedSignIn {
  user: string
  embed: boolean
}

const keyOf = (terminalId: string) => `tillora.terminalCreds.${terminalId}`

export function saveSignIn(terminalId: string, { user, embed }: SavedSignIn): void {
  localStorage.setItem(keyOf(terminalId), JSON.stringify({ user, embed }))
}

export const forgetSignIn = (terminalId: string): void => localStorage.removeItem(keyOf(terminalId))

/** An earlier release kept the password in the clear. It is handed out this once, and no longer stored. */
export function takeSignIn(terminalId: string): (SavedSignIn & { password: string }) | null {
  try {
    const saved = JSON.parse(localStorage.getItem(keyOf(terminalId)) ?? 'null')
    if (!saved) return null
    const signIn = { user: String(saved.user ?? ''), embed: saved.embed !== false }
    if ('pass' in saved) saveSignIn(terminalId, signIn)
    return { ...signIn, password: String(saved.pass ?? '') }
  } catch {
    return null
  }
}
