import { lazy, type ReactNode, Suspense, useLayoutEffect } from 'react'
import { useSearchParams } from 'react-router'
import { AppLegalFooter } from '@/auth/AppLegalFooter'
import { PhoneVerificationPrompt } from '@/auth/PhoneVerificationPrompt'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { AppSidebar } from '@/frame/navigation/AppSidebar'
import { ModulePalette } from '@/frame/navigation/ModulePalette'
import { buttonVariants } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Ground } from '@/ui/ground'
import { SidebarFrame, SidebarTrigger } from '@/ui/page/Sidebar'
import { DemoTour } from '../demo/DemoTour'
import { isPermissionsWizardCompleted } from '../devicePermissions/devicePermissions'
import { SandboxBanner } from '../sandbox/SandboxBanner'
import { DemoBanner } from './DemoBanner'
import { HeaderPlace } from './HeaderPlace'
import { HeaderTools } from './HeaderTools'
import { PrintHeading } from './PrintHeading'
import { ThumbBar } from './ThumbBar'
import { usePageFocus } from './usePageFocus'

const ZippiHelpBubble = lazy(() => import('@/assistant/help/ZippiHelpBubble'))

interface BackOfficeLayoutProps {
  title: string
  /** Pages name it for other frames; this one has no room for it. */
  subtitle?: string
  children: ReactNode
}

/** The frame of every page of the back office. */
export function BackOfficeLayout({ title, children }: BackOfficeLayoutProps) {
  const { isDemoMode } = usePortalContext()
  const { main, focusPage } = usePageFocus()
  useTopOfPage()
  return (
    <SidebarFrame>
      <button
        type="button"
        className={cn(buttonVariants(), 'fixed top-1.5 left-1.5 z-50 not-focus:sr-only')}
        onClick={focusPage}
      >
        Skip to the page
      </button>
      <ModulePalette />
      <AppSidebar />
      <div
        className={cn(
          'flex min-w-0 grow flex-col bg-background pb-(--foot)',
          // A list that fills the page scrolls by itself: then the window has nothing left to scroll.
          'has-[[data-fills-page]]:h-dvh has-[[data-fills-page],[data-foot-bar]]:[&>footer]:hidden',
        )}
      >
        {/* On a phone with large letters the store's name has a line of its own. */}
        <header className="sticky top-0 z-30 flex h-12 shrink-0 items-center gap-1 border-b bg-card px-2 max-sm:h-auto max-sm:min-h-12 max-sm:flex-wrap max-sm:justify-end max-sm:py-1 sm:pl-3.5 lg:pr-6">
          <SidebarTrigger className="text-muted-foreground max-sm:hidden" />
          <HeaderPlace title={title} />
          <HeaderTools />
        </header>
        {isDemoMode && <DemoBanner />}
        <SandboxBanner />
        <main
          ref={main}
          className={cn(
            'mx-auto flex w-full max-w-[90rem] grow flex-col gap-3 px-4 py-3 lg:px-6',
            'has-[[data-fills-page],[data-foot-bar]]:pb-0 has-[[data-fills-page]]:min-h-0',
          )}
        >
          <PrintHeading />
          <Ground value="page">{children}</Ground>
        </main>
        <AppLegalFooter className="max-sm:justify-start max-sm:pr-20" />
      </div>
      <ThumbBar />
      <Suspense fallback={null}>
        <ZippiHelpBubble />
      </Suspense>
      {isDemoMode && <DemoTour />}
      {/* One question at a time: the browser's setup comes first. */}
      {isPermissionsWizardCompleted() && <PhoneVerificationPrompt />}
    </SidebarFrame>
  )
}

/** All pages share one document: without this, the next one opens halfway down. */
function useTopOfPage() {
  const tab = useSearchParams()[0].get('tab')
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is the reason to scroll
  useLayoutEffect(() => {
    document.documentElement.scrollTop = 0
  }, [tab])
}
