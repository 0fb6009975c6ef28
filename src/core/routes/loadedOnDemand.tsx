import { type ComponentType, type LazyExoticComponent, lazy } from 'react'
import { ErrorState } from '@/ui/ErrorState'

/** A page that fails to arrive is an error of the line or an old build, and not of the page. */
export function loadedOnDemand<Props = object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
): LazyExoticComponent<ComponentType<Props>> {
  return lazy(async () => {
    try {
      return await load()
    } catch (error) {
      console.error('[routes] a page could not be loaded:', error)
      return { default: PageNotLoaded }
    }
  })
}

function PageNotLoaded() {
  return (
    <div className="grid min-h-[80dvh] place-content-center">
      <ErrorState
        title="This page could not be loaded"
        safe="Nothing was changed."
        advice="Check your internet connection and try again."
        onRetry={() => window.location.reload()}
      />
    </div>
  )
}
