import pizza from './images/kiosk-food-1.jpg'
import salad from './images/kiosk-food-2.jpg'
import coffee from './images/kiosk-food-3.jpg'
import burger from './images/kiosk-food-4.jpg'

/** What draws people to the kiosk, one after another. */
export const KIOSK_ATTRACT_IMAGES: readonly string[] = [pizza, salad, coffee, burger]

/** Somebody has walked away. The next customer must not find his order, or his name. */
export const KIOSK_IDLE_TIMEOUT_MS = 60_000

/** Somebody may be reading, or looking for his card: for the last part of that time he is asked. */
export const KIOSK_QUESTION_MS = 15_000
