/*
 * Lets an administrator enrol a member's face through the shared camera dialog. The captured face
 * is sent together with this browser's secret for the member's email, and the secret that comes
 * back is kept in the browser.
 */
import FaceEnrolmentDialog from '@/auth/face/FaceEnrolmentDialog'
import { faceSecretOf, keepFaceSecret } from '@/auth/face/faceBrowser'
import { callServerFunction } from '@/core/serverFunctions'
import { type Member, nameOf } from './people'

/** An administrator takes the face of somebody who sits before his camera. */
export default function EnrolFace({ member, onClose }: { member: Member; onClose: () => void }) {
  // Expects a member with an email: the secret is looked up by it, and the code takes it for
  // granted.
  const name = nameOf(member)
  return (
    <FaceEnrolmentDialog
      title={`Enrol Face ID — ${name}`}
      text={`Have ${name} sit in front of the camera. Capture 3 samples from slightly different angles. Only a mathematical template is stored — no photo. The face opens this browser only, once ${name} has signed in here with the password.`}
      save={async (face) => {
        const { browser_secret, email } = await callServerFunction('enroll-face-for-user', {
          ...face,
          target_user_id: member.id,
          browser_secret: faceSecretOf(member.email!),
        })
        // Keeps the email and secret from the reply, not those that were sent. A failed call
        // throws before it gets here.
        keepFaceSecret(email, browser_secret, true)
      }}
      success={`Face enrolled for ${name}`}
      onClose={onClose}
    />
  )
}
