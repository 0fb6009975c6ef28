import { backendClient } from '../backendClient'

/** The account has settled by then, and the page that follows the sign-in has loaded its own data first. */
const WELCOME_AFTER_MS = 1500

let greeted: string | null = null

/** The client calls it a sign-in whenever the tab comes to the front again: once a page is enough. */
export function noteSignIn(userId: string): void {
  if (greeted === userId) return
  greeted = userId
  const confirm = async () => {
    await backendClient
      .from('profiles')
      .update({ email_confirmed: true })
      .eq('id', userId)
      .eq('email_confirmed', false)
      .select('id')
  }
  const welcome = async () => {
    const { data } = await backendClient.auth.getSession()
    // Who has left again by then is nobody to the backend.
    if (data.session?.user.id === userId) await backendClient.functions.invoke('send-welcome-email')
  }
  // Neither is worth a word to somebody who has just come to work.
  setTimeout(() => confirm().catch(() => {}), 0)
  setTimeout(() => welcome().catch(() => {}), WELCOME_AFTER_MS)
}
