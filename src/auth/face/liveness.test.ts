/*
 * Feeds hand-made series of moments to judgeLiveness and compares verdict and reason, with no
 * camera or model involved. The turning series pass through momentOf, so the sign and scale of yaw
 * are tested too, while the blinking ones set ear directly. The four shared series have eight
 * moments each, the fewest that get judged.
 */
import { expect, it } from 'vitest'
import { averageOf } from './faces'
import { type Challenge, judgeLiveness, momentOf, type Point } from './liveness'

/** As a camera sees a face: whoever turns to his own left moves his nose to the right of the picture. */
function faceTurned(noseX: number): Point[] {
  // Point 0 stays at x 0 as the other end of the jaw, so a nose at 65 gives a yaw of (65 - 50) /
  // 100 * 2 = 0.3.
  const points: Point[] = Array.from({ length: 68 }, () => ({ x: 0, y: 0 }))
  points[16] = { x: 100, y: 0 }
  points[30] = { x: noseX, y: 50 }
  return points
}
/**
 * Three straight looks come first, since a turn counts only from a straight start. The eye points
 * all coincide, which would make ear 0, so it is set to 0.3.
 */
const turnedTo = (...noses: number[]) =>
  [50, 50, 50, ...noses].map((nose) => ({ ...momentOf(faceTurned(nose)), ear: 0.3 }))

const blinking = (...ears: number[]) => ears.map((ear) => ({ ear, yaw: 0 }))

const LEFT = turnedTo(55, 60, 65, 70, 75)
const RIGHT = turnedTo(45, 40, 35, 30, 25)
const ONE_BLINK = blinking(0.3, 0.3, 0.1, 0.3, 0.3, 0.3, 0.3, 0.3)
/**
 * 0.2 lies between the closed and the open limit, so the eye still counts as closed there: 0.1,
 * 0.2, 0.3 is one blink.
 */
const TWO_BLINKS = blinking(0.3, 0.1, 0.2, 0.3, 0.3, 0.1, 0.3, 0.3)

// The case turned from the start begins with yaws 0.3, 0.4 and 0.5, whose mean of 0.4 is not
// straight.
it.each<[string, Challenge, ReturnType<typeof turnedTo>, string | undefined]>([
  ['who turns left as told', 'turn-left', LEFT, undefined],
  ['who turns right as told', 'turn-right', RIGHT, undefined],
  ['who turns the wrong way', 'turn-left', RIGHT, 'Challenge not completed'],
  ['who was turned from the start', 'turn-left', LEFT.slice(5).concat(LEFT), 'Challenge not completed'],
  ['who blinks twice', 'blink', TWO_BLINKS, undefined],
  ['who blinks once', 'blink', ONE_BLINK, 'Challenge not completed: Please blink twice'],
  ['a photo', 'blink', turnedTo(50, 50, 50, 50, 50), 'too little natural motion'],
  ['a face that is seen too rarely', 'turn-left', LEFT.slice(0, 7), 'Could not detect face consistently'],
])('judges %s', (_, challenge, moments, reason) => {
  const result = judgeLiveness(challenge, moments)
  expect(result.passed).toBe(!reason)
  expect(result.reason ?? '').toContain(reason ?? '')
})

it('makes one template of several looks, and none of nothing', () => {
  expect(
    averageOf([
      [1, 2],
      [3, 6],
    ]),
  ).toEqual([2, 4])
  expect(() => averageOf([])).toThrow('No descriptors to average')
})
