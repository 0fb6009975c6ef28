/*
 * Shows the add-ons as cards, in the order given, each with its name, way of charging, description
 * and monthly price per branch. It neither reads nor filters anything, and an empty list would
 * still show the heading, so whoever uses it decides whether it appears.
 */
import { Badge } from '@/ui/figures/Badge'
import { Band, BandHeading } from '../../Band'

export interface AddOn {
  id: string
  name: string
  description: string | null
  addon_type: string | null
  monthly_price: number
}

/**
 * Keyed by `addon_type`. A type that is null or not listed gets the badge "Module", while `kds`
 * gets "Per Screen".
 */
const CHARGED: Partial<Record<string, string>> = { terminal: 'Per Unit', kds: 'Per Screen' }

export function AddOns({ addOns }: { addOns: AddOn[] }) {
  return (
    <Band tone="grey">
      <BandHeading over="Power-Ups">Extend Your Plan</BandHeading>
      <ul className="flex flex-wrap justify-center gap-5">
        {addOns.map(({ id, name, description, addon_type, monthly_price }) => (
          <li
            key={id}
            className="flex w-full flex-col gap-2 rounded-xl border bg-white p-5 sm:w-[calc(50%-0.625rem)] lg:w-[calc(33.3%-0.875rem)]"
          >
            <div className="flex flex-wrap items-center justify-between gap-2">
              <h3 className="font-semibold text-lg">{name}</h3>
              <Badge variant="outline">{CHARGED[addon_type ?? ''] ?? 'Module'}</Badge>
            </div>
            <p className="grow text-muted-foreground">{description}</p>
            <p>
              <strong className="text-xl">R{monthly_price}</strong>
              <span className="text-muted-foreground text-sm">/branch/mo</span>
            </p>
          </li>
        ))}
      </ul>
    </Band>
  )
}
