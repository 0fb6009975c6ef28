import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/toast'
import { emailCredentials, type IssuedCredentials } from './terminals'

/** Sends the credentials on show to somebody, once. */
export function useCredentialsMail(credentials: IssuedCredentials | null) {
  const [address, setAddress] = useState('')
  const mail = useMutation({
    mutationFn: (shown: IssuedCredentials) => emailCredentials(address, shown),
    onSuccess: () => notify.success(`Credentials emailed to ${address}`),
    onError: (error) => notify.error(`Failed to email credentials: ${failureText(error)}`),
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
