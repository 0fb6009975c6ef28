import { useState } from 'react'
import { useSave } from '@/ui/record/useSave'
import { emailCredentials, type IssuedCredentials } from './terminals'

/** Sends the credentials on show to somebody, once. */
export function useCredentialsMail(credentials: IssuedCredentials | null) {
  const [address, setAddress] = useState('')
  const mail = useSave((shown: IssuedCredentials) => emailCredentials(address, shown), {
    success: `Credentials emailed to ${address}`,
    failure: 'Failed to email credentials',
  })
  return {
    address,
    setAddress,
    send: () => credentials && mail.mutate(credentials),
    isSending: mail.isPending,
    // Another terminal's may have taken their place, unsaved.
    isSent: mail.isSuccess && mail.variables === credentials,
    reset() {
      setAddress('')
      mail.reset()
    },
  }
}

export type CredentialsMail = ReturnType<typeof useCredentialsMail>
