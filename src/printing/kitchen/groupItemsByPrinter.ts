import type { KitchenItem } from '../templates/slipRecord'

interface StationPrinter {
  id: string
  printer_type: string | null
  assigned_station_id: string | null
}

/**
 * Gives each line to the printer of its station, and to the branch's default kitchen printer where the station has
 * none: no line gets lost while there is a printer at all.
 */
export function groupItemsByPrinter<Printer extends StationPrinter>(
  printers: readonly Printer[],
  items: readonly KitchenItem[],
): { printer: Printer; items: KitchenItem[] }[] {
  const ofStation = new Map(printers.map((printer) => [printer.assigned_station_id, printer]))
  ofStation.delete(null)
  const kitchens = printers.filter(({ printer_type }) => printer_type === 'kitchen')
  const fallback =
    kitchens.find(({ assigned_station_id }) => !assigned_station_id) ?? kitchens[0] ?? printers[0]
  const groups = new Map<string, { printer: Printer; items: KitchenItem[] }>()
  for (const item of items) {
    const printer = ofStation.get(item.kitchenStationId) ?? fallback
    if (!printer) continue
    const group = groups.get(printer.id) ?? { printer, items: [] }
    group.items.push(item)
    groups.set(printer.id, group)
  }
  return [...groups.values()]
}
