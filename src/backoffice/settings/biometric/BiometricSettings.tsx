import { useQuery } from '@tanstack/react-query'
import { lazy, Suspense, useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { canUsePasskeys, registerPasskey } from '@/auth/passkeys/passkeys'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { Button } from '@/ui/Button'
import { PageHeader } from '@/ui/page/PageHeader'
import { RecordBody } from '@/ui/record/RecordBody'
import { useSave } from '@/ui/record/useSave'
import { WaysInList } from './WaysInList'
import { enrolFace, hasCamera, readFaces, readPasskeys } from './waysIn'

// It brings 8 MB along.
const FaceEnrolmentDialog = lazy(() => import('@/auth/face/FaceEnrolmentDialog'))

export default function BiometricSettings() {
  const { user, userRole } = useAuth()
  if (!user?.email) return null
  return <OfPerson userId={user.id} email={user.email} mayUseFace={!isOperatorRole(userRole)} />
}

interface OfPersonProps {
  userId: string
  email: string
  mayUseFace: boolean
}

function OfPerson({ userId, email, mayUseFace }: OfPersonProps) {
  const { data: device } = useQuery({
    queryKey: ['biometric-device'],
    queryFn: async () => ({ makesPasskeys: await canUsePasskeys(), hasCamera: await hasCamera() }),
  })
  const [isEnrolling, setEnrolling] = useEnrolmentInAddress()
  const registering = useSave(() => registerPasskey(userId, email), {
    success: 'Face ID / Windows Hello enrolled',
    refresh: ['webauthn_credentials'],
  })
  const savingFace = useSave((face: Parameters<typeof enrolFace>[1]) => enrolFace(email, face), {
    refresh: ['face_credentials'],
    onFailed: () => true,
  })

  return (
    <>
      <PageHeader title="Biometric Sign-in" />
      <RecordBody>
        <WaysInList
          title="Face ID / Windows Hello / Android Face Unlock"
          note="Uses your device's built-in secure authenticator (FIDO2 / WebAuthn). Biometric data never leaves your device."
          action={
            device &&
            (device.makesPasskeys ? (
              <Button variant="outline" disabled={registering.isPending} onClick={() => registering.mutate()}>
                {registering.isPending ? 'Enrolling…' : 'Enrol this device'}
              </Button>
            ) : (
              <p className="text-muted-foreground">Not available on this device / browser</p>
            ))
          }
          table="webauthn_credentials"
          userId={userId}
          read={readPasskeys}
          empty="No devices enrolled."
        />
        <WaysInList
          title="Face Recognition (Camera)"
          note="Capture your face via the camera. Only a mathematical template is stored — never a photo. Works on terminals without Face ID. Your face opens only the browser in which you enrol it, until you change your password."
          action={
            device &&
            (!mayUseFace ? (
              <p className="text-muted-foreground">Not for accounts of the platform's staff</p>
            ) : (
              <div className="flex flex-wrap items-center gap-3">
                <Button variant="outline" onClick={() => setEnrolling(true)}>
                  {device.hasCamera ? 'Enrol face' : 'Try camera enrolment'}
                </Button>
                {!device.hasCamera && <p className="text-muted-foreground">No camera detected</p>}
              </div>
            ))
          }
          table="face_credentials"
          userId={userId}
          read={readFaces}
          empty="No face profiles enrolled."
        />
      </RecordBody>
      {isEnrolling && mayUseFace && (
        <Suspense>
          <FaceEnrolmentDialog
            title="Enrol Face Recognition"
            text="Capture 3 samples of your face. Your photo is never uploaded — only a mathematical template stays on our servers. It opens this browser only."
            checksLiveness
            save={savingFace.mutateAsync}
            success="Face enrolled successfully"
            onClose={() => setEnrolling(false)}
          />
        </Suspense>
      )}
    </>
  )
}

/** The profile menu opens the camera at once, by the address; a reload doesn't open it again. */
function useEnrolmentInAddress() {
  const state = useState(false)
  const [, setEnrolling] = state
  const [params, setParams] = useSearchParams()
  const isAsked = params.get('action') === 'face-enroll'
  useEffect(() => {
    if (!isAsked) return
    setEnrolling(true)
    setParams(
      (now) => {
        now.delete('action')
        return now
      },
      { replace: true },
    )
  }, [isAsked, setParams])
  return state
}
