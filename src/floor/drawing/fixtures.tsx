/*
 * Holds the drawings and sizes of everything on a floor that isn't a table, as plain data keyed by
 * the stored type. FixtureShape looks a type up here, uses the entry's size as the viewBox and
 * lays the drawing into it, so one drawing serves every size on the canvas. Shapes take their fill
 * and outline from the svg around them unless they set their own. Within a drawing order matters:
 * what comes later covers what came before.
 */
import type { ReactNode } from 'react'

/**
 * The size and the drawing belong together: the coordinates of the drawing count in units of this
 * box and not in pixels of the screen. Changing one without the other cuts the picture off or
 * leaves it off centre.
 */
interface Fixture {
  /**
   * Together with the height this sets the proportions that the svg keeps. A door of 50 by 14 put
   * into a box of 100 by 14 is scaled by the smaller of 2 and 1, so it stays 50 wide with 25 empty
   * on either side.
   */
  width: number
  /**
   * Outlines need room inside the box as well, since a stroke lies half outside its shape. That is
   * why the stove, 50 high, has a body from 1 to 49: its outline ends at 49.5 and isn't cut.
   */
  height: number
  /** On a box of that size. Walls have none: they fill theirs, however it is stretched. */
  drawing?: ReactNode
}

/**
 * For parts that should look cut out or set in, such as a basin or a cushion. The class replaces
 * the muted fill inherited from the svg, while the outline is still inherited.
 */
const INNER = 'fill-background'
/**
 * For open paths that bend. SVG fills an open path as if its ends were joined, so the arc of the
 * door or the arrow on the stairs would become a muted patch. Straight strokes, like those of the
 * counter, enclose nothing and do without it.
 */
const LINES = 'fill-none'
/**
 * Given as a fill attribute on the shape itself, which wins over the fill inherited from the svg.
 * A fill class on the same shape would win over the attribute in turn. Being a fixed value, it
 * stays the same whatever the theme does to the other colours.
 */
const GREEN = '#22c55e'
/**
 * Takes the place of the inherited outline on whatever is green, and draws the twigs of the small
 * plant.
 */
const DARK_GREEN = '#15803d'
/**
 * Pot and trunk are drawn without an outline and before the green, which hides their upper end:
 * the trunk of the tree starts at 28 and its crown reaches down to 33, so no gap shows between
 * them.
 */
const BROWN = '#92400e'

/** All that can stand on a floor beside its tables, by the name under which it is stored. */
export const FIXTURE_CATALOGUE: Readonly<Record<string, Fixture>> = {
  wall_h: { width: 140, height: 10 },
  wall_v: { width: 10, height: 140 },
  wall_corner: {
    width: 60,
    height: 60,
    drawing: <path d="M0 0H60V10H10V60H0Z" className="fill-foreground" fillOpacity={0.55} stroke="none" />,
  },
  door: {
    width: 50,
    height: 14,
    drawing: (
      <>
        <path d="M3 8Q25 -5 47 8" className={LINES} strokeDasharray="3 2" />
        <rect x="1" y="8" width="48" height="5" rx="1" />
        <circle cx="7" cy="10.5" r="1" className="fill-foreground" />
      </>
    ),
  },
  window: {
    width: 60,
    height: 10,
    drawing: (
      <>
        <rect x="1" y="1" width="58" height="8" fill="#bae6fd" />
        <path d="M20 1V9M40 1V9" />
      </>
    ),
  },
  stairs: {
    width: 60,
    height: 80,
    drawing: (
      <>
        <rect x="1" y="1" width="58" height="78" rx="1" />
        <path
          d="M1 9.7H59M1 18.3H59M1 27H59M1 35.7H59M1 44.3H59M1 53H59M1 61.7H59M1 70.3H59"
          strokeOpacity={0.5}
        />
        <path d="M30 6V73M24 66L30 73L36 66" className={LINES} />
      </>
    ),
  },
  toilet: {
    width: 36,
    height: 44,
    drawing: (
      <>
        <rect x="5" y="1" width="26" height="11" rx="2" />
        <ellipse cx="18" cy="28" rx="12" ry="14" />
        <ellipse cx="18" cy="28" rx="7.5" ry="9.5" className={INNER} />
      </>
    ),
  },
  sink: {
    width: 36,
    height: 30,
    drawing: (
      <>
        <rect x="1" y="1" width="34" height="28" rx="5" />
        <ellipse cx="18" cy="17" rx="12" ry="8.5" className={INNER} />
        <circle cx="18" cy="18" r="1" className="fill-foreground" />
        <path d="M18 1V9" strokeWidth={3} />
      </>
    ),
  },
  shower: {
    width: 50,
    height: 50,
    drawing: (
      <>
        <rect x="1" y="1" width="48" height="48" rx="2" />
        <path d="M1 1L49 49M49 1L1 49" strokeOpacity={0.25} />
        <circle cx="25" cy="25" r="4" className={INNER} />
      </>
    ),
  },
  kitchen: {
    width: 80,
    height: 50,
    drawing: (
      <>
        <rect x="1" y="1" width="78" height="48" rx="3" />
        <rect x="6" y="6" width="30" height="17" rx="1" className={INNER} />
        <rect x="6" y="27" width="30" height="17" rx="1" className={INNER} />
        <circle cx="58" cy="18" r="10" className={INNER} />
        <circle cx="58" cy="38" r="6" className={INNER} />
      </>
    ),
  },
  stove: {
    width: 50,
    height: 50,
    drawing: (
      <>
        <rect x="1" y="1" width="48" height="48" rx="3" />
        {[15, 35].flatMap((x) =>
          [15, 35].map((y) => <circle key={`${x} ${y}`} cx={x} cy={y} r="7" className={INNER} />),
        )}
      </>
    ),
  },
  counter: {
    width: 100,
    height: 24,
    drawing: (
      <>
        <rect x="1" y="1" width="98" height="22" rx="5" />
        <path d="M25 1V23M50 1V23M75 1V23" />
      </>
    ),
  },
  bar: {
    width: 140,
    height: 28,
    drawing: (
      <>
        <rect x="1" y="1" width="138" height="26" rx="5" />
        <rect x="8" y="7" width="14" height="14" rx="1" className={INNER} />
        <rect x="27" y="7" width="14" height="14" rx="1" className={INNER} />
        <path d="M56 1V27M98 1V27" />
        <circle cx="118" cy="14" r="6" className={INNER} />
      </>
    ),
  },
  plant: {
    width: 28,
    height: 28,
    drawing: (
      <>
        <circle cx="14" cy="14" r="12" fill={GREEN} stroke={DARK_GREEN} />
        <path
          d="M14 22V7M14 17L8 11M14 17L20 11M14 12L10 7M14 12L18 7"
          className={LINES}
          stroke={DARK_GREEN}
        />
      </>
    ),
  },
  plant_large: {
    width: 40,
    height: 40,
    drawing: (
      <>
        <path d="M12 25H28L26 39H14Z" fill={BROWN} stroke="none" />
        <ellipse cx="20" cy="15" rx="18" ry="13" fill={GREEN} stroke={DARK_GREEN} />
      </>
    ),
  },
  tree: {
    width: 44,
    height: 44,
    drawing: (
      <>
        <rect x="19" y="28" width="6" height="15" fill={BROWN} stroke="none" />
        <circle cx="22" cy="17" r="16" fill={GREEN} stroke={DARK_GREEN} />
      </>
    ),
  },
  fireplace: {
    width: 60,
    height: 50,
    drawing: (
      <>
        <rect x="1" y="1" width="58" height="48" rx="2" />
        <rect x="10" y="11" width="40" height="38" className={INNER} />
        <rect x="10" y="43" width="40" height="6" fill="#f59e0b" stroke="none" />
        <path d="M18 43C14 32 24 30 24 20C33 27 32 33 30 43Z" fill="#f97316" stroke="none" />
        <path d="M30 43C28 34 36 32 37 24C45 32 44 38 41 43Z" fill="#ef4444" stroke="none" />
        <path d="M26 43C25 37 30 36 31 31C35 36 35 40 33 43Z" fill="#facc15" stroke="none" />
      </>
    ),
  },
  sofa: {
    width: 80,
    height: 36,
    drawing: (
      <>
        <rect x="1" y="1" width="78" height="34" rx="5" />
        <rect x="1" y="6" width="10" height="29" rx="4" />
        <rect x="69" y="6" width="10" height="29" rx="4" />
        <rect x="12" y="11" width="27" height="22" rx="3" className={INNER} />
        <rect x="41" y="11" width="27" height="22" rx="3" className={INNER} />
      </>
    ),
  },
  armchair: {
    width: 36,
    height: 36,
    drawing: (
      <>
        <rect x="1" y="1" width="34" height="34" rx="5" />
        <rect x="1" y="6" width="7" height="29" rx="3" />
        <rect x="28" y="6" width="7" height="29" rx="3" />
        <rect x="9" y="11" width="18" height="22" rx="3" className={INNER} />
      </>
    ),
  },
  host_stand: {
    width: 32,
    height: 32,
    drawing: (
      <>
        <rect x="1" y="1" width="30" height="30" rx="2" />
        <rect x="7" y="6" width="18" height="10" rx="1" className={INNER} />
        <path d="M8 23H24" />
      </>
    ),
  },
}
