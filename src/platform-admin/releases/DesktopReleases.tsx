import { useState } from 'react'
import { useTableNews } from '@/core/useTableNews'
import { Button } from '@/ui/Button'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FormDialog } from '@/ui/record/FormDialog'
import { useAddress } from '@/ui/useAddress'
import { RefreshButton } from '../audits/RefreshButton'
import { ForcedUpdates } from './ForcedUpdates'
import { ForceUpdateForm } from './ForceUpdateForm'
import { InstalledVersions } from './InstalledVersions'
import type { DesktopTerminal } from './releases'
import { UpdateEvents } from './UpdateEvents'

const TABLES = ['desktop_terminals', 'desktop_force_updates', 'desktop_update_events']
/** Thousands of terminals that update report several steps a second. */
const MERGED_MS = 5000

/** Which version of the Windows program the terminals run, and the orders to change it. */
export default function DesktopReleases() {
  const [params, change] = useAddress()
  const [target, order] = useState<'all' | DesktopTerminal | null>(null)
  useTableNews(
    'desktop-releases',
    [{ table: 'desktop_force_updates' }, { table: 'desktop_update_events' }],
    TABLES,
    MERGED_MS,
  )
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        title="Desktop Releases"
        actions={
          <>
            <RefreshButton tables={TABLES} />
            <Button onClick={() => order('all')}>Force update (all)</Button>
          </>
        }
      />
      <TabbedSections
        value={params.get('section') ?? 'versions'}
        onValueChange={(section) => change((now) => now.set('section', section))}
        tabs={[
          { value: 'versions', label: 'Installed versions', content: <InstalledVersions onForce={order} /> },
          { value: 'orders', label: 'Active forced updates', content: <ForcedUpdates /> },
          { value: 'events', label: 'Recent update events', content: <UpdateEvents /> },
        ]}
      />
      <FormDialog open={target !== null} onClose={() => order(null)} refresh={TABLES}>
        {target && <ForceUpdateForm terminal={target === 'all' ? undefined : target} />}
      </FormDialog>
    </div>
  )
}
