import type { KitchenItem } from '../templates/slipRecord'

interface StationPrinter {
  id: string
  printer_type: string | null
  assigned_station_id: string | null
  assigned_terminal_id: string | null
}

/** This terminal's own before those that serve all, and the others' last. */
function nearestFirst<Printer extends StationPrinter>(
  printers: readonly Printer[],
  terminalId: string | null,
): Printer[] {
  const distance = ({ assigned_terminal_id: owner }: Printer) => (!owner ? 1 : owner === terminalId ? 0 : 2)
  return printers.toSorted((one, other) => distance(one) - distance(other))
}

/** The one that gets what no station's printer takes. */
export function chooseKitchenPrinter<Printer extends StationPrinter>(
  printers: readonly Printer[],
  terminalId: string | null,
): Printer | undefined {
  const nearest = nearestFirst(printers, terminalId)
  const kitchens = nearest.filter(({ printer_type }) => printer_type === 'kitchen')
  return kitchens.find(({ assigned_station_id }) => !assigned_station_id) ?? kitchens[0] ?? nearest[0]
}

/**
 * Gives each line to the printer of its station. Where the station has none it goes to this terminal's own kitchen
 * printer, then to one that serves all, then to any other: no line gets lost while there is a printer at all.
 */
export function groupItemsByPrinter<Printer extends StationPrinter>(
  printers: readonly Printer[],
  items: readonly KitchenItem[],
  terminalId: string | null,
): { printer: Printer; items: KitchenItem[] }[] {
  const nearest = nearestFirst(printers, terminalId)
  const fallback = chooseKitchenPrinter(printers, terminalId)
  const groups = new Map<string, { printer: Printer; items: KitchenItem[] }>()
  for (const item of items) {
    const { kitchenStationId: station } = item
    const ofStation = station && nearest.find(({ assigned_station_id }) => assigned_station_id === station)
    const printer = ofStation || fallback
    if (!printer) continue
    const group = groups.get(printer.id) ?? { printer, items: [] }
    group.items.push(item)
    groups.set(printer.id, group)
  }
  return [...groups.values()]
}
