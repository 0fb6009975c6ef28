import { callServerFunction } from '@/core/serverFunctions'
import { signInWithToken } from '../signIn'
import { faceSecretOf } from './faceBrowser'
import {
  type Challenge,
  type FaceMoment,
  judgeLiveness,
  type LivenessResult,
  looksStraight,
  momentOf,
} from './liveness'
import { loadFaceModels } from './models'

const LIVENESS_MS = 4000
/** To turn back to the camera. */
const STRAIGHT_WITHIN_MS = 5000
/** The page draws its progress in between. */
const PAUSE_MS = 16
/** A small picture is enough to follow a head, and a larger one to know whose it is. */
const FOLLOWING = { inputSize: 224, scoreThreshold: 0.5 }
const KNOWING = { inputSize: 320, scoreThreshold: 0.5 }

async function lookAt(video: HTMLVideoElement) {
  const { detectSingleFace, TinyFaceDetectorOptions } = await loadFaceModels()
  return detectSingleFace(video, new TinyFaceDetectorOptions(KNOWING))
    .withFaceLandmarks()
    .withFaceDescriptor()
}

/** The 128 numbers of the face before the camera; null where there is none. */
export async function describeFace(video: HTMLVideoElement): Promise<number[] | null> {
  const face = await lookAt(video)
  return face ? [...face.descriptor] : null
}

/** The same once it looks straight: whoever has just turned his head as he was told has other numbers from the side. */
async function describeStraightFace(video: HTMLVideoElement): Promise<number[] | null> {
  const end = performance.now() + STRAIGHT_WITHIN_MS
  for (;;) {
    const face = await lookAt(video)
    if (face && looksStraight(momentOf(face.landmarks.positions))) return [...face.descriptor]
    if (performance.now() > end) return null
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  }
}

export function averageOf(descriptors: readonly (readonly number[])[]): number[] {
  const [first] = descriptors
  if (!first) throw new Error('No descriptors to average')
  return first.map(
    (_, place) => descriptors.reduce((sum, each) => sum + each[place]!, 0) / descriptors.length,
  )
}

export async function checkLiveness(
  video: HTMLVideoElement,
  challenge: Challenge,
  onProgress: (part: number) => void,
): Promise<LivenessResult> {
  const { detectSingleFace, TinyFaceDetectorOptions } = await loadFaceModels()
  const options = new TinyFaceDetectorOptions(FOLLOWING)
  // The first look takes seconds, while the browser prepares for the models.
  await detectSingleFace(video, options).withFaceLandmarks()
  const moments: FaceMoment[] = []
  const start = performance.now()
  for (let passed = 0; passed < LIVENESS_MS; passed = performance.now() - start) {
    const face = await detectSingleFace(video, options).withFaceLandmarks()
    if (face) moments.push(momentOf(face.landmarks.positions))
    onProgress(Math.min(1, (performance.now() - start) / LIVENESS_MS))
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  }
  return judgeLiveness(challenge, moments)
}

export async function signInWithFace(email: string, video: HTMLVideoElement): Promise<void> {
  const embedding = await describeStraightFace(video)
  if (!embedding)
    throw new Error(
      'No face detected — please centre your face in the frame and look straight into the camera',
    )
  const { token_hash } = await callServerFunction(
    'face-signin',
    { email, embedding, browser_secret: faceSecretOf(email) ?? '' },
    { fallback: 'Sign-in failed' },
  )
  await signInWithToken(token_hash)
}
