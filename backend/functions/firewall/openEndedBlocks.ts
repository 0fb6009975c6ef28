import type { Sql } from '../../db/database'
import { providerOf } from './provider'
import { BLOCKED_ADDRESSES, type BlockedAddress, openEnded } from './rules'

/** Most blocks end after minutes, and whoever is released must not stay shut out until somebody thinks of the firewall. */
export async function openEndedBlocks(db: Sql, setting: (name: string) => string | undefined): Promise<void> {
  const [ask, zone] = [providerOf(setting), setting('CLOUDFLARE_ZONE_ID')]
  if (!ask || !zone) return
  await openEnded(ask, zone, (await db.query<BlockedAddress>(BLOCKED_ADDRESSES)).rows)
}
