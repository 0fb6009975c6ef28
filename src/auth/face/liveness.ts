export type Challenge = 'blink' | 'turn-left' | 'turn-right'

export const CHALLENGE_TEXTS: Record<Challenge, string> = {
  blink: 'Please blink twice',
  'turn-left': 'Slowly turn your head to the LEFT',
  'turn-right': 'Slowly turn your head to the RIGHT',
}

export function pickChallenge(): Challenge {
  const all = Object.keys(CHALLENGE_TEXTS) as Challenge[]
  return all[Math.floor(Math.random() * all.length)]!
}

export interface Point {
  x: number
  y: number
}

/** A face at one moment. */
export interface FaceMoment {
  /** How far the eyes are open. */
  ear: number
  /** How far the head is turned: above 0 to the person's own left, for a camera doesn't mirror. */
  yaw: number
}

export interface LivenessResult {
  passed: boolean
  reason?: string
  motionScore: number
  challengeMet: boolean
}

const LEAST_MOMENTS = 8
const LEAST_MOTION = 0.15
const CLOSED_BELOW = 0.18
const OPEN_ABOVE = 0.25
const TURNED_FROM = 0.25

const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)

function openness([p0, p1, p2, p3, p4, p5]: readonly Point[]): number {
  return (distance(p1!, p5!) + distance(p2!, p4!)) / (2 * distance(p0!, p3!) + 0.000001)
}

/** The 68 points of a face: 0 to 16 are the jaw, 30 the tip of the nose, 36 to 47 the eyes. */
export function momentOf(points: readonly Point[]): FaceMoment {
  const [jaw, otherJaw, nose] = [points[0]!, points[16]!, points[30]!]
  return {
    ear: (openness(points.slice(36, 42)) + openness(points.slice(42, 48))) / 2,
    yaw: ((nose.x - (jaw.x + otherJaw.x) / 2) / Math.max(1, otherJaw.x - jaw.x)) * 2,
  }
}

export const looksStraight = ({ yaw }: Pick<FaceMoment, 'yaw'>): boolean => Math.abs(yaw) < TURNED_FROM

const mean = (numbers: readonly number[]) => numbers.reduce((sum, each) => sum + each, 0) / numbers.length

function variance(numbers: readonly number[]): number {
  const middle = mean(numbers)
  return mean(numbers.map((each) => (each - middle) ** 2))
}

function blinks(moments: readonly FaceMoment[]): number {
  let isClosed = false
  let count = 0
  for (const { ear } of moments) {
    if (isClosed && ear > OPEN_ABOVE) count++
    isClosed = isClosed ? ear <= OPEN_ABOVE : ear < CLOSED_BELOW
  }
  return count
}

function isMet(challenge: Challenge, moments: readonly FaceMoment[]): boolean {
  if (challenge === 'blink') return blinks(moments) >= 2
  const yaws = moments.map(({ yaw }) => yaw)
  if (!looksStraight({ yaw: mean(yaws.slice(0, 3)) })) return false
  return challenge === 'turn-left' ? Math.max(...yaws) > TURNED_FROM : Math.min(...yaws) < -TURNED_FROM
}

/** Whether a living person did what he was asked for. It runs in the browser, so it keeps out pranks and no thief. */
export function judgeLiveness(challenge: Challenge, moments: readonly FaceMoment[]): LivenessResult {
  if (moments.length < LEAST_MOMENTS) {
    const reason = 'Could not detect face consistently — please improve lighting'
    return { passed: false, reason, motionScore: 0, challengeMet: false }
  }
  const motionScore =
    100 * variance(moments.map(({ yaw }) => yaw)) + 1000 * variance(moments.map(({ ear }) => ear))
  const challengeMet = isMet(challenge, moments)
  const reason =
    motionScore <= LEAST_MOTION
      ? 'Liveness check failed — too little natural motion (possible photo)'
      : challengeMet
        ? undefined
        : `Challenge not completed: ${CHALLENGE_TEXTS[challenge]}`
  return { passed: reason === undefined, reason, motionScore, challengeMet }
}
