import type { EnrolledFace } from '@/auth/face/FaceEnrolmentDialog'
import { faceSecretOf, keepFaceSecret } from '@/auth/face/faceBrowser'
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { browserNameFromUserAgent } from '../legalConsents'

export interface WayIn {
  id: string
  name: string
  /** What else is worth knowing of it. */
  notes: string[]
  created_at: string
  last_used_at: string | null
}

export async function readPasskeys(userId: string): Promise<WayIn[]> {
  const { data } = await backendClient
    .from('webauthn_credentials')
    .select('id, device_name, user_agent, created_at, last_used_at')
    .eq('user_id', userId)
    .order('created_at', { ascending: false })
    .throwOnError()
  return data.map(({ device_name, user_agent, ...row }) => ({
    ...row,
    name: device_name ?? 'Device',
    notes: [browserNameFromUserAgent(user_agent)],
  }))
}

export async function readFaces(userId: string): Promise<WayIn[]> {
  const { data } = await backendClient
    .from('face_credentials')
    .select('id, device_label, user_agent, sample_count, confirmed_at, created_at, last_used_at')
    .eq('user_id', userId)
    .order('created_at', { ascending: false })
    .throwOnError()
  return data.map(({ device_label, user_agent, sample_count, confirmed_at, ...row }) => ({
    ...row,
    name: device_label ?? 'Camera',
    notes: [
      browserNameFromUserAgent(user_agent),
      `${sample_count ?? 0} sample(s)`,
      ...(confirmed_at ? [] : ['Waits for your password there']),
    ],
  }))
}

export async function enrolFace(email: string, face: EnrolledFace): Promise<void> {
  const { browser_secret } = await callServerFunction('enroll-face', {
    ...face,
    browser_secret: faceSecretOf(email),
  })
  keepFaceSecret(email, browser_secret)
}

export async function hasCamera(): Promise<boolean> {
  const devices = (await navigator.mediaDevices?.enumerateDevices().catch(() => [])) ?? []
  return devices.some(({ kind }) => kind === 'videoinput')
}
