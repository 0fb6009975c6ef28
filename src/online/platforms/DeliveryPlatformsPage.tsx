/*
 * Sets up the delivery platforms of one company: their settings, their stores and the history of
 * menus sent. The outer component settles which company is meant, from the portal or from a choice
 * kept in the address, and OfCompany does the rest for it. OfCompany reads the platforms once and
 * hands each to PlatformSettings and StoreLinks. It also holds the secret made last, which passes
 * down to the platform it belongs to.
 */
import { useQuery } from '@tanstack/react-query'
import { Bike } from 'lucide-react'
import { useState } from 'react'
import { activeCompanies } from '@/core/activeCompanies'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { Button } from '@/ui/Button'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useSave } from '@/ui/record/useSave'
import { useAddress } from '@/ui/useAddress'
import { addPlatform, type MadeSecret, platformsOf } from './deliveryPlatforms'
import { MenuRuns } from './MenuRuns'
import { PlatformDot } from './PlatformLabel'
import { PlatformSettings } from './PlatformSettings'
import { PLATFORMS } from './platformNames'
import { StoreLinks } from './StoreLinks'

/** Which delivery platforms a company sells through, and which of their stores is which branch. */
export default function DeliveryPlatformsPage() {
  const here = usePortalContext().context.tenantId
  const [params, change] = useAddress()
  // The portal's own company wins; the client in the address counts just where the portal has
  // none.
  const tenantId = here ?? params.get('client')
  // Where the company is fixed there is nothing to choose, so the list of companies is not
  // fetched.
  const { data: choices = [] } = useQuery({ ...activeCompanies, enabled: !here })
  // False with a fixed company, which renders as nothing in the header.
  const choice = !here && (
    <SearchSelect
      aria-label="Client"
      className="w-64"
      placeholder="Select client"
      options={choices.map(({ id, name }) => ({ value: id, label: name }))}
      value={tenantId}
      onValueChange={(id) => change((now) => now.set('client', id))}
    />
  )
  // The key starts OfCompany afresh for another company. Without it a secret made for the first
  // one would stay in state after the switch.
  if (tenantId) return <OfCompany key={tenantId} tenantId={tenantId} choice={choice} />
  return (
    <>
      <PageHeader title="Delivery Platforms" actions={choice} />
      <EmptyState icon={Bike} title="Select the client whose platforms you set up." />
    </>
  )
}

/**
 * Header, add buttons and tabs for one company. A failed read takes the place of the tabs just
 * while nothing has been loaded; after that the tabs stay with the data they have.
 */
function OfCompany({ tenantId, choice }: { tenantId: string; choice: React.ReactNode }) {
  const { data, error, refetch } = useQuery(platformsOf(tenantId))
  // One secret at a time, with the id of its platform. It is set after adding a platform or
  // through onMade from the settings, and a newer one replaces it. Only the platform with that id
  // gets it, the others get undefined.
  const [made, setMade] = useState<MadeSecret | null>(null)
  // One save serves all the add buttons, so while one platform is being added none of them can be
  // pressed.
  const adding = useSave((platform: (typeof PLATFORMS)[number]) => addPlatform(tenantId, platform), {
    success: (_, { name }) => `${name} Added`,
    refresh: ['delivery_platforms'],
    onSaved: setMade,
  })
  // Undefined until the platforms are loaded, so no button offers one that may exist already. With
  // uber_eats set up, its button is gone and the rest of PLATFORMS remain.
  const missing = data && PLATFORMS.filter(({ key }) => !data.some(({ platform }) => platform === key))
  return (
    <>
      <PageHeader
        title="Delivery Platforms"
        subtitle="Manage Uber Eats and Mr D Food integrations"
        actions={
          <>
            {choice}
            {missing?.map((platform) => (
              <Button
                key={platform.key}
                variant="outline"
                disabled={adding.isPending}
                onClick={() => adding.mutate(platform)}
              >
                <PlatformDot platform={platform.key} />
                Add {platform.name}
              </Button>
            ))}
          </>
        }
      />
      {error && !data && <LoadError what="The delivery platforms" error={error} onRetry={refetch} />}
      {!error && !data && <Skeleton className="mt-4 h-64" />}
      {data && (
        <TabbedSections
          className="mt-4"
          tabs={[
            {
              value: 'platforms',
              label: 'Platforms',
              content: data.length ? (
                <div className="grid gap-10">
                  {data.map((platform) => (
                    <PlatformSettings
                      key={platform.id}
                      platform={platform}
                      made={made?.platformId === platform.id ? made.made : undefined}
                      onMade={setMade}
                    />
                  ))}
                </div>
              ) : (
                <EmptyState
                  icon={Bike}
                  title="No delivery platforms configured yet."
                  description="Add Uber Eats or Mr D Food to get started."
                />
              ),
            },
            {
              value: 'stores',
              label: 'Store Mapping',
              content: (
                <div className="grid gap-10">
                  {data.map((platform) => (
                    <StoreLinks key={platform.id} platform={platform} />
                  ))}
                </div>
              ),
            },
            { value: 'history', label: 'Sync History', content: <MenuRuns tenantId={tenantId} /> },
          ]}
        />
      )}
    </>
  )
}
