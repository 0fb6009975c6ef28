/*
 * Loads the face models, then opens the front camera and plays it in the video element that the
 * caller attaches to the returned ref. Either isReady turns true or problem gets a text to show.
 * Unmounting ends the stream.
 */
import { useEffect, useRef, useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { loadFaceModels } from './models'

const PICTURE: MediaStreamConstraints = {
  video: { width: 480, height: 360, facingMode: 'user' },
  audio: false,
}

const stop = (stream?: MediaStream) => stream?.getTracks().forEach((track) => void track.stop())

/** The camera that faces the person, for as long as the component stands on the page. */
export function useFaceCamera() {
  const video = useRef<HTMLVideoElement>(null)
  const [isReady, setReady] = useState(false)
  const [problem, setProblem] = useState<string>()
  useEffect(() => {
    // Cleanup can run while start() still waits, so this flag is read again after the waits for
    // the models and the camera.
    let isWanted = true
    let stream: MediaStream | undefined
    async function start() {
      await loadFaceModels()
      if (!navigator.mediaDevices) throw new Error('This browser lets the page use no camera.')
      if (!isWanted) return
      stream = await navigator.mediaDevices.getUserMedia(PICTURE)
      // Cleanup that ran before the stream arrived had nothing to stop, so a late stream is
      // stopped here; otherwise the camera would stay on.
      if (!isWanted || !video.current) return stop(stream)
      video.current.srcObject = stream
      await video.current.play()
      setReady(true)
    }
    // A failure after unmounting is dropped.
    start().catch((error) => isWanted && setProblem(failureText(error, 'Camera unavailable')))
    return () => {
      isWanted = false
      stop(stream)
    }
  }, [])
  return { video, isReady, problem }
}
