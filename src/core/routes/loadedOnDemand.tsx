import { type ComponentType, type LazyExoticComponent, lazy, useEffect, useState } from 'react'
import { untilLoaded } from '@/shared/onDemand'
import { ErrorState } from '@/ui/page/ErrorState'
import { reloadPage } from '../serviceWorker/offlineCopy'

type Load<Props> = () => Promise<{ default: ComponentType<Props> }>

/** A page that fails to arrive is an error of the line or an old build, and not of the page. */
export function loadedOnDemand<Props extends object = object>(
  load: Load<Props>,
): LazyExoticComponent<ComponentType<Props>> {
  return lazy(async () => {
    try {
      return await load()
    } catch (error) {
      console.error('[routes] a page could not be loaded:', error)
      return { default: (props: Props) => <LatePage load={load} props={props} /> }
    }
  })
}

/** Opens as soon as the line is back, for nobody may be there to press anything. */
function LatePage<Props extends object>({ load, props }: { load: Load<Props>; props: Props }) {
  const [Page, setPage] = useState<ComponentType<Props>>()
  useEffect(() => {
    void untilLoaded(load).then((arrived) => setPage(() => arrived.default))
  }, [load])
  if (Page) return <Page {...props} />
  return (
    <div className="grid min-h-[80dvh] place-content-center">
      <ErrorState
        title="This page could not be loaded"
        safe="Nothing was changed."
        advice="It opens by itself as soon as the connection is back."
        // For a site that has a new build, and no longer the files of this one.
        onRetry={reloadPage}
      />
    </div>
  )
}
