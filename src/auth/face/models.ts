import landmarkWeights from '@vladmandic/face-api/model/face_landmark_68_model.bin?url'
import landmarks from '@vladmandic/face-api/model/face_landmark_68_model-weights_manifest.json'
import recognitionWeights from '@vladmandic/face-api/model/face_recognition_model.bin?url'
import recognition from '@vladmandic/face-api/model/face_recognition_model-weights_manifest.json'
import detectorWeights from '@vladmandic/face-api/model/tiny_face_detector_model.bin?url'
import detector from '@vladmandic/face-api/model/tiny_face_detector_model-weights_manifest.json'

type FaceApi = typeof import('@vladmandic/face-api')

let loading: Promise<FaceApi> | undefined

/** Some 8 MB, which all callers of a page share. A line that failed is tried again. */
export function loadFaceModels(): Promise<FaceApi> {
  loading ??= load().catch((error) => {
    loading = undefined
    throw error
  })
  return loading
}

async function load(): Promise<FaceApi> {
  const api = await import('@vladmandic/face-api')
  // Its declarations leave it out.
  await (api.tf as typeof api.tf & { ready: () => Promise<void> }).ready()
  const { tinyFaceDetector, faceLandmark68Net, faceRecognitionNet } = api.nets
  await Promise.all([
    fill(api, tinyFaceDetector, detectorWeights, detector),
    fill(api, faceLandmark68Net, landmarkWeights, landmarks),
    fill(api, faceRecognitionNet, recognitionWeights, recognition),
  ])
  return api
}

type Network = Pick<FaceApi['nets']['faceLandmark68Net'], 'loadFromWeightMap'>

/** What the library does by itself, for files whose names carry the digest of their content. */
async function fill({ tf }: FaceApi, network: Network, url: string, manifest: object): Promise<void> {
  const response = await fetch(url)
  if (!response.ok) throw new Error('The face models could not be loaded. Check your internet connection.')
  const [{ weights }] = manifest as [{ weights: Parameters<typeof tf.io.decodeWeights>[1] }]
  network.loadFromWeightMap(tf.io.decodeWeights(await response.arrayBuffer(), weights))
}
