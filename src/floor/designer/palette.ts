/** The fixtures that are offered, under their headings. */
export const FIXTURE_PALETTE: readonly { heading: string; fixtures: Readonly<Record<string, string>> }[] = [
  {
    heading: 'Walls & Structure',
    fixtures: { wall_h: 'Wall (H)', wall_v: 'Wall (V)', wall_corner: 'Corner Wall' },
  },
  {
    heading: 'Doors & Stairs',
    fixtures: { door: 'Door', window: 'Window', stairs: 'Stairs', host_stand: 'Host Stand' },
  },
  { heading: 'Bathroom', fixtures: { toilet: 'Toilet', sink: 'Sink', shower: 'Shower' } },
  {
    heading: 'Kitchen & Bar',
    fixtures: { kitchen: 'Kitchen', stove: 'Stove/Grill', counter: 'Counter', bar: 'Bar Counter' },
  },
  {
    heading: 'Décor & Plants',
    fixtures: { plant: 'Plant', plant_large: 'Large Plant', tree: 'Tree', fireplace: 'Fireplace' },
  },
  { heading: 'Lounge Seating', fixtures: { sofa: 'Sofa', armchair: 'Armchair' } },
]

/**
 * Flattens the groups into one lookup from type to label. Merging into a new object leaves the
 * palette's own records unchanged; a type listed under two headings would take the later label.
 */
const LABELS = Object.assign({}, ...FIXTURE_PALETTE.map(({ fixtures }) => fixtures)) as Record<string, string>

/**
 * A stored type that the palette doesn't offer still gets a name for its button: door gives Door,
 * an unlisted one gives Fixture.
 */
export const fixtureLabel = (type: string): string => LABELS[type] ?? 'Fixture'
