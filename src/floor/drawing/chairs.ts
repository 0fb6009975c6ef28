/** The side of the square box of one chair. */
export const SEAT_SIZE = 14
/** Between the edge of a table and its chairs. */
const SEAT_GAP = 3

/** Its top left corner, seen from that of the table's body, and its turn in degrees: at 0 the back faces up. */
export interface ChairPlacement {
  x: number
  y: number
  rotation: number
}

/** Guests are counted along this list: the first chairs are the taken ones. */
export function layoutChairs(
  capacity: number,
  shape: string,
  width: number,
  height: number,
): ChairPlacement[] {
  return shape === 'round'
    ? aroundCircle(capacity, width, height)
    : alongSides(shareOut(capacity), width, height)
}

function aroundCircle(capacity: number, width: number, height: number): ChairPlacement[] {
  const radius = Math.max(width, height) / 2 + SEAT_SIZE / 2 + SEAT_GAP
  return Array.from({ length: capacity }, (_, chair) => {
    const degrees = (360 * chair) / capacity - 90
    const angle = (degrees * Math.PI) / 180
    return {
      x: width / 2 + Math.cos(angle) * radius - SEAT_SIZE / 2,
      y: height / 2 + Math.sin(angle) * radius - SEAT_SIZE / 2,
      rotation: degrees + 90,
    }
  })
}

/** How many chairs stand at the top, the bottom, the left and the right. */
function shareOut(capacity: number): number[] {
  const sides = [0, 0, 0, 0]
  for (let chair = 0; chair < capacity; chair++) sides[sides.indexOf(Math.min(...sides))]! += 1
  return sides
}

function alongSides(sides: number[], width: number, height: number): ChairPlacement[] {
  const middle = (length: number, at: number, count: number) => (length * at) / (count + 1) - SEAT_SIZE / 2
  const before = -SEAT_SIZE - SEAT_GAP
  return sides.flatMap((count, side) =>
    Array.from({ length: count }, (_, index) => {
      const [across, down] = [middle(width, index + 1, count), middle(height, index + 1, count)]
      return [
        { x: across, y: before, rotation: 0 },
        { x: across, y: height + SEAT_GAP, rotation: 180 },
        { x: before, y: down, rotation: 270 },
        { x: width + SEAT_GAP, y: down, rotation: 90 },
      ][side]!
    }),
  )
}
