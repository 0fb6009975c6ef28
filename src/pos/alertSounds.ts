import { getAlertAudioContext } from '@/shared/alertAudio'

interface Tone {
  shape: OscillatorType
  /** In hertz; with a second one the pitch glides there. */
  from: number
  to?: number
  volume: number
  seconds: number
}

const GLIDE_SECONDS = 0.03
const SILENT = 0.001

function play(audio: AudioContext, { shape, from, to, volume, seconds }: Tone): void {
  const now = audio.currentTime
  const oscillator = audio.createOscillator()
  const gain = audio.createGain()
  oscillator.type = shape
  oscillator.frequency.setValueAtTime(from, now)
  if (to) oscillator.frequency.exponentialRampToValueAtTime(to, now + GLIDE_SECONDS)
  gain.gain.setValueAtTime(volume, now)
  gain.gain.exponentialRampToValueAtTime(SILENT, now + seconds)
  oscillator.connect(gain).connect(audio.destination)
  oscillator.start(now)
  oscillator.stop(now + seconds)
}

/** Once the screen has been drawn: the first sound of a day takes the browser a while. A till without sound sells all the same. */
function playAfterPaint(...tones: Tone[]): void {
  const sound = () => {
    const audio = getAlertAudioContext()
    if (audio) for (const tone of tones) play(audio, tone)
  }
  requestAnimationFrame(() => setTimeout(sound))
}

/** Short enough for a cashier who rings up three products a second. */
export const playAddToCartSound = () =>
  playAfterPaint(
    { shape: 'sine', from: 800, to: 1200, volume: 0.15, seconds: 0.08 },
    { shape: 'triangle', from: 400, volume: 0.08, seconds: 0.12 },
  )

/** For a scan that has sold nothing: the cashier's eyes are on the goods. Low and long, so that nobody takes it for the other. */
export const playNotSoldSound = () =>
  playAfterPaint({ shape: 'square', from: 260, to: 170, volume: 0.15, seconds: 0.45 })

/** To be called when the till has nothing to do: the first sound starts the device's audio, which can take a second. */
export const prepareSounds = (): void => void getAlertAudioContext()

const BEEPS = 3
const BEEP_EVERY_SECONDS = 0.22

/** Three beeps: a customer stands at the counter, and his order isn't handed over. */
export function playOverdueAlarm(): void {
  const audio = getAlertAudioContext()
  if (!audio) return
  for (let beep = 0; beep < BEEPS; beep++) {
    const start = audio.currentTime + beep * BEEP_EVERY_SECONDS
    const oscillator = audio.createOscillator()
    const gain = audio.createGain()
    oscillator.type = 'square'
    oscillator.frequency.value = 880
    gain.gain.setValueAtTime(SILENT, start)
    gain.gain.exponentialRampToValueAtTime(0.14, start + 0.02)
    gain.gain.exponentialRampToValueAtTime(SILENT, start + 0.18)
    oscillator.connect(gain).connect(audio.destination)
    oscillator.start(start)
    oscillator.stop(start + 0.2)
  }
}
