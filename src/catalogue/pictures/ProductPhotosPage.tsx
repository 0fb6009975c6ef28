/*
 * Lists a tenant's products with their pictures and lets those who may manage them add pictures
 * one by one or generate the missing ones in a run. One query reads the products; search text and
 * view narrow them in the browser. Camera, dialog and batch all report a new picture through
 * `onPicture`, which updates the shown product and remembers it as done. A single hidden file
 * input serves all the cards, so the product being photographed is noted before the input opens.
 */
import { useQuery } from '@tanstack/react-query'
import { PartyPopper } from 'lucide-react'
import { useRef, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { count } from '@/shared/officeText'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { State } from '@/ui/figures/State'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { useMenuLock } from '../products/useMenuLock'
import { BatchState, GenerateAll } from './GenerateAll'
import { PhotoCard } from './PhotoCard'
import { PhotoGrid } from './PhotoGrid'
import { foundProducts, PHOTOS, type PhotoProduct, readPhotoProducts } from './productPhotos'
import { SetPicture } from './SetPicture'
import { usePhotos, useShownPicture } from './usePhotos'

export default function ProductPhotosPage() {
  const { tenantId = '' } = usePortalContext().context
  // Keyed by tenant: search, finished products and the open dialog start afresh instead of
  // carrying over to another tenant's list.
  return <PhotosOf key={tenantId} tenantId={tenantId} />
}

const VIEWS = [
  { value: 'missing', label: 'Missing Only' },
  { value: 'all', label: 'All' },
] as const

function PhotosOf({ tenantId }: { tenantId: string }) {
  const isPhone = useMediaQuery(PHONE)
  const { mayManage } = useMayManage('manage_products', tenantId)
  // Takes both the permission and an unlocked menu. Otherwise the cards get no actions and the
  // batch button is not shown.
  const isOpen = !useMenuLock(tenantId).locked && mayManage
  const { data, error, refetch } = useQuery({
    queryKey: [PHOTOS, tenantId],
    queryFn: () => readPhotoProducts(tenantId),
  })
  const [{ search, view }, setWanted] = useState({ search: '', view: VIEWS[0].value as 'missing' | 'all' })
  /** What got its picture here stays in its place until something else is asked for: nothing moves under a finger. */
  const [done, setDone] = useState<ReadonlySet<string>>(new Set())
  // `wanted` is spread last, so only what was given changes: typing keeps the view, and switching
  // the view keeps the text. Emptying `done` is what lets finished products leave the missing
  // view.
  function narrow(wanted: { search?: string; view?: typeof view }) {
    setWanted({ search, view, ...wanted })
    setDone(new Set())
  }

  const showPicture = useShownPicture(tenantId)
  function onPicture(id: string, url: string | null) {
    showPicture(id, url)
    // A new set each time, since React takes the same object for no change. Building on `before`
    // keeps earlier ids when several pictures arrive close together.
    setDone((before) => new Set([...before, id]))
  }

  const [opened, setOpened] = useState<PhotoProduct | null>(null)
  const { waiting, save } = usePhotos(onPicture)
  const camera = useRef<HTMLInputElement>(null)
  // A ref suffices, as nothing on the screen depends on it.
  const photographed = useRef<PhotoProduct>(null)
  const actions = {
    onOpen: setOpened,
    onSave: save,
    onPhotograph(product: PhotoProduct) {
      // Has to be set before the input opens, because the change handler reads it once a file is
      // there. The click follows directly in the press, as browsers open a file chooser only on a
      // user's action.
      photographed.current = product
      camera.current?.click()
    },
  }

  // Counted over all products, not the narrowed ones, so searching does not change the number in
  // the header.
  const missing = data?.filter((product) => !product.image_url).length ?? 0
  // Undefined until the products are read, which the grid shows as loading, whereas an empty array
  // means nothing matched. In the missing view a product photographed a moment ago has an
  // `image_url`, but its id in `done` keeps it listed.
  const shown =
    data &&
    foundProducts(data, search).filter(({ id, image_url }) => view === 'all' || !image_url || done.has(id))
  // The load error appears only without data, so a failed refetch leaves the list standing. The
  // grid is keyed by view and search, so a changed question begins again with its first batch of
  // cards.
  return (
    <>
      <PageHeader
        title="Product Photos"
        subtitle={!isPhone && 'Add web image URLs or AI-generate product images'}
        state={data && <State needs={missing > 0 ? 'soon' : undefined}>{count(missing)} missing</State>}
        actions={
          isOpen &&
          data &&
          missing > 0 && <GenerateAll products={data} tenantId={tenantId} onPicture={onPicture} />
        }
      />
      <BatchState />
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          text={search}
          onType={(text) => narrow({ search: text })}
          placeholder="Search by name or SKU..."
        />
        <SegmentedToggle options={VIEWS} value={view} onChange={(value) => narrow({ view: value })} />
      </div>
      <input
        ref={camera}
        type="file"
        accept="image/*"
        // Phones open their camera at once.
        capture="environment"
        hidden
        aria-label="Photo of a product"
        onChange={({ target }) => {
          // Taken before the value is cleared. Clearing matters because choosing the same file
          // again would otherwise fire no change event.
          const [file] = target.files ?? []
          target.value = ''
          if (file && photographed.current) void save(photographed.current, file)
        }}
      />
      {error && !data && <LoadError what="The products" error={error} onRetry={refetch} />}
      {shown?.length === 0 && (
        <EmptyState
          {...(view === 'missing' && !search
            ? { icon: PartyPopper, title: 'All products have images!' }
            : { title: 'No products found.' })}
        />
      )}
      {!(error && !data) && (
        <PhotoGrid key={`${view} ${search}`} products={shown}>
          {(product) => (
            <PhotoCard
              key={product.id}
              product={product}
              photo={waiting.get(product.id)}
              actions={isOpen ? actions : undefined}
            />
          )}
        </PhotoGrid>
      )}
      <SetPicture
        tenantId={tenantId}
        product={opened}
        onClose={() => setOpened(null)}
        onPicture={onPicture}
      />
    </>
  )
}
