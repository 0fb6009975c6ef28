import { useEffect, useRef } from 'react'
import { getAlertAudioContext } from '@/shared/alertAudio'
import { isOverdue, type KitchenBoardItem } from './kitchenLines'

const RISE_SECONDS = 0.02

interface Tone {
  afterMs?: number
  hertz: number
  seconds: number
  shape?: OscillatorType
  volume?: number
}

/** A board without sound works all the same. */
function playTone({ hertz, seconds, shape = 'sine', volume = 0.25 }: Tone): void {
  const audio = getAlertAudioContext()
  if (!audio) {
    console.warn('[Kitchen] AudioContext unavailable')
    return
  }
  try {
    const now = audio.currentTime
    const oscillator = audio.createOscillator()
    const gain = audio.createGain()
    oscillator.type = shape
    oscillator.frequency.value = hertz
    gain.gain.setValueAtTime(0, now)
    gain.gain.linearRampToValueAtTime(volume, now + RISE_SECONDS)
    gain.gain.linearRampToValueAtTime(0, now + seconds)
    oscillator.connect(gain).connect(audio.destination)
    oscillator.start(now)
    oscillator.stop(now + seconds)
  } catch (error) {
    console.warn('[Kitchen] playTone failed:', error)
  }
}

const play = (tones: readonly Tone[]) => {
  for (const tone of tones) setTimeout(playTone, tone.afterMs, tone)
}

const NEW_ORDER: Tone[] = [
  { hertz: 880, seconds: 0.15, volume: 0.3 },
  { hertz: 1320, seconds: 0.18, volume: 0.3, afterMs: 160 },
]

const OVERDUE: Tone[] = [600, 400, 600].map((hertz, place) => ({
  hertz,
  seconds: 0.25,
  shape: 'square',
  volume: 0.35,
  afterMs: place * 270,
}))

/** A sound for lines that have just come. What stands there when the board opens is no news. */
export function useNewOrderChime(lines: readonly KitchenBoardItem[], isOn: boolean): void {
  const shown = useRef<ReadonlySet<string>>(new Set())
  useEffect(() => {
    const before = shown.current
    shown.current = new Set(lines.map(({ id }) => id))
    if (isOn && before.size > 0 && lines.some(({ id }) => !before.has(id))) play(NEW_ORDER)
  }, [lines, isOn])
}

const REMIND_AFTER_MS = 60_000

/** Sounds when a line has waited too long, and for those that still wait when something changes later. */
export function useOverdueAlarm(lines: readonly KitchenBoardItem[], now: number, isOn: boolean): void {
  const alarmed = useRef(new Set<string>())
  const overdue = lines.filter((line) => isOverdue(line, now)).map(({ id }) => id)
  const overdueIds = overdue.join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the list is a reason to look again
  useEffect(() => {
    if (!isOn || !overdueIds) return
    const ids = overdueIds.split(',')
    if (ids.some((id) => !alarmed.current.has(id))) play(OVERDUE)
    for (const id of ids) alarmed.current.add(id)
    const timer = setInterval(() => alarmed.current.clear(), REMIND_AFTER_MS)
    return () => clearInterval(timer)
  }, [lines, overdueIds, isOn])
}
