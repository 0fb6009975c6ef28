import { cn } from '@/ui/cn'
import { FIXTURE_CATALOGUE } from './fixtures'

interface FixtureShapeProps {
  type: string
  width: number
  height: number
  isSelected?: boolean
}

/** A wall, a door, a plant: what shows the waiter where he is. */
export function FixtureShape({ type, width, height, isSelected }: FixtureShapeProps) {
  const isWall = type === 'wall_h' || type === 'wall_v'
  return (
    <div
      className={cn(
        'overflow-hidden',
        isWall && 'rounded-xs bg-foreground/55 shadow-sm',
        isSelected && 'outline-2 outline-primary',
      )}
      style={{ width, height }}
    >
      <FixtureDrawing type={type} w={width} h={height} />
    </div>
  )
}

/** Keeps its proportions: what a box has more stays empty. */
function FixtureDrawing({ type, w, h }: { type: string; w: number; h: number }) {
  const fixture = Object.hasOwn(FIXTURE_CATALOGUE, type) ? FIXTURE_CATALOGUE[type] : undefined
  if (!fixture?.drawing) return null
  return (
    <svg
      aria-hidden
      width={w}
      height={h}
      viewBox={`0 0 ${fixture.width} ${fixture.height}`}
      className="block fill-muted stroke-foreground"
    >
      {fixture.drawing}
    </svg>
  )
}
