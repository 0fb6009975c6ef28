import { confirm } from '@/ui/layers/confirm'

/** A till that never had a password loses nothing by a new one. */
export const agreesToReset = async ({
  terminal_code,
  username,
}: {
  terminal_code: string
  username: string | null
}) =>
  !username ||
  (await confirm({
    title: `Reset the password of ${terminal_code}?`,
    consequence:
      'The new password will be shown once. Devices that are signed in go on selling; the old password lets nobody in any more.',
    action: 'Reset Password',
  }))
