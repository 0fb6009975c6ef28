import { useMutation } from '@tanstack/react-query'
import { useRef } from 'react'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { PROFILE_UPDATED, uploadProfilePhoto } from './profile'

/** Lets a person choose his photo. `chooser` has to stand on the page for as long as it may be opened. */
export function usePhotoUpload(userId?: string) {
  const input = useRef<HTMLInputElement>(null)
  const upload = useMutation({
    mutationFn: (file: File) => uploadProfilePhoto(userId!, file),
    onSuccess() {
      notify.success('Profile photo updated')
      window.dispatchEvent(new Event(PROFILE_UPDATED))
    },
    onError: (error) => notify.error(failureText(error, 'Upload failed')),
  })
  return {
    isUploading: upload.isPending,
    choose: () => input.current?.click(),
    chooser: (
      <input
        ref={input}
        type="file"
        accept="image/*"
        aria-label="Profile photo"
        hidden
        onChange={({ target }) => {
          const file = target.files?.[0]
          if (file && userId) upload.mutate(file)
          // The same file can be chosen again.
          target.value = ''
        }}
      />
    ),
  }
}
