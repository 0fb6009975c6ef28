import {
  bufferToBase64URLString,
  type PublicKeyCredentialRequestOptionsJSON,
  platformAuthenticatorIsAvailable,
  startAuthentication,
  startRegistration,
} from '@simplewebauthn/browser'
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { SignInRefusal, signInWithToken } from '../signIn'

const PATIENCE_MS = 60_000

/** By the numbers that stand for them among security keys: one on a curve, or RSA on older computers. */
const ALGORITHMS = [-7, -257]

/** Whether this device can ask its owner for his finger, his face or his PIN. */
export const canUsePasskeys = (): Promise<boolean> => platformAuthenticatorIsAvailable()

/** The browser's own words for a closed prompt lead to a standard of a hundred pages. */
async function asked<Answer>(prompt: Promise<Answer>): Promise<Answer> {
  try {
    return await prompt
  } catch (error) {
    const { name, cause } = error as Error
    if (name === 'InvalidStateError') throw new SignInRefusal('This device is enrolled already.')
    if ((cause as Error | undefined)?.name !== 'NotAllowedError' && name !== 'NotAllowedError') throw error
    throw new SignInRefusal('Nothing was confirmed: the prompt was closed, or a minute went by.')
  }
}

/** The backend keeps plain Base64; browsers want it as it may stand in an address. */
const asAsked = (id: string) => id.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')

/**
 * Has this device make a key that opens the account of the person who is signed in. One that has made such a key already
 * refuses: some put the new one in the place of the old, which would stay in the list and open nothing.
 */
export async function registerPasskey(userId: string, email: string): Promise<void> {
  const { data: known } = await backendClient
    .from('webauthn_credentials')
    .select('credential_id')
    .eq('user_id', userId)
    .throwOnError()
  const { rawId, response } = await asked(
    startRegistration({
      optionsJSON: {
        challenge: bufferToBase64URLString(crypto.getRandomValues(new Uint8Array(32)).buffer),
        rp: { name: 'Tillora', id: location.hostname },
        user: {
          id: bufferToBase64URLString(new TextEncoder().encode(userId).buffer),
          name: email,
          displayName: email,
        },
        pubKeyCredParams: ALGORITHMS.map((alg) => ({ type: 'public-key', alg })),
        authenticatorSelection: {
          authenticatorAttachment: 'platform',
          userVerification: 'required',
          residentKey: 'discouraged',
          requireResidentKey: false,
        },
        excludeCredentials: known.map(({ credential_id }) => ({
          id: asAsked(credential_id),
          type: 'public-key',
        })),
        timeout: PATIENCE_MS,
        attestation: 'none',
      },
    }),
  )
  if (!response.publicKey) throw new Error('This browser is too old for passkeys.')
  await callServerFunction('register-passkey', { credential_id: rawId, public_key: response.publicKey })
}

export async function signInWithPasskey(email: string): Promise<void> {
  const { challenge = '', credential_ids = [] } = await callServerFunction('biometric-signin', { email })
  const optionsJSON: PublicKeyCredentialRequestOptionsJSON = {
    challenge,
    allowCredentials: credential_ids.map((id) => ({ id, type: 'public-key' })),
    userVerification: 'required',
    timeout: PATIENCE_MS,
  }
  const { id, rawId, type, response } = await asked(startAuthentication({ optionsJSON }))
  const { token_hash = '' } = await callServerFunction('biometric-signin', {
    email,
    assertion: { id, rawId, type, response },
  })
  await signInWithToken(token_hash)
}
