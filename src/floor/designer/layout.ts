import { FIXTURE_CATALOGUE } from '../drawing/fixtures'
import type { Grip } from '../drawing/ResizeHandle'

/** What tables and fixtures have in common. In units of the canvas, of which one is a pixel at its natural size. */
export interface Placement {
  pos_x: number
  pos_y: number
  width: number
  height: number
  rotation: number
}

export const CANVAS_WIDTH = 800
export const CANVAS_HEIGHT = 600
export const GRID_SIZE = 20
/** The usual size of a table, and the room that is kept for one at the right and at the foot of the canvas. */
export const TABLE_SIZE = 80

const snapToGrid = (value: number): number => Math.round(value / GRID_SIZE) * GRID_SIZE

const within = (most: number, value: number) => Math.min(most, Math.max(0, value))

export const draggedTo = (x: number, y: number): Pick<Placement, 'pos_x' | 'pos_y'> => ({
  pos_x: within(CANVAS_WIDTH - TABLE_SIZE, snapToGrid(x)),
  pos_y: within(CANVAS_HEIGHT - TABLE_SIZE, snapToGrid(y)),
})

/** Where something of that size stands when it is new. */
const inTheMiddle = (width: number, height: number): Pick<Placement, 'pos_x' | 'pos_y'> => ({
  pos_x: snapToGrid((CANVAS_WIDTH - width) / 2),
  pos_y: snapToGrid((CANVAS_HEIGHT - height) / 2),
})

export const NEW_TABLE_PLACE = inTheMiddle(TABLE_SIZE, TABLE_SIZE)

/** The pointer has travelled over the screen; what is turned has its sides elsewhere. */
export function resized(
  { width, height, rotation }: Placement,
  grip: Grip,
  [dx, dy]: [number, number],
): Pick<Placement, 'width' | 'height'> {
  const angle = (rotation * Math.PI) / 180
  const across = dx * Math.cos(angle) + dy * Math.sin(angle)
  const down = dy * Math.cos(angle) - dx * Math.sin(angle)
  const pulled = (size: number, travel: number) => snapToGrid(Math.max(GRID_SIZE, size + travel))
  return {
    width: pulled(width, grip === 's' ? 0 : across),
    height: pulled(height, grip === 'e' ? 0 : down),
  }
}

export const turned = (rotation: number): number => (rotation + 45) % 360

export interface Fixture extends Placement {
  /** Of its row, which has it from the page that drew it. */
  id: string
  fixture_type: string
}

export function newFixture(id: string, fixture_type: string): Fixture {
  const { width, height } = FIXTURE_CATALOGUE[fixture_type]!
  return { id, fixture_type, ...inTheMiddle(width, height), width, height, rotation: 0 }
}
