import { type ReactNode, useLayoutEffect } from 'react'
import { useSearchParams } from 'react-router'
import { AppLegalFooter } from '@/auth/AppLegalFooter'
import { PhoneVerificationPrompt } from '@/auth/PhoneVerificationPrompt'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { cn } from '@/ui/cn'
import { SidebarFrame, SidebarTrigger } from '@/ui/Sidebar'
import { isPermissionsWizardCompleted } from '../devicePermissions/devicePermissions'
import { AppSidebar } from '../navigation/AppSidebar'
import { ModulePalette } from '../navigation/ModulePalette'
import { SandboxBanner } from '../sandbox/SandboxBanner'
import { DemoBanner } from './DemoBanner'
import { HeaderPlace } from './HeaderPlace'
import { HeaderTools } from './HeaderTools'
import { PrintHeading } from './PrintHeading'
import { ThumbBar } from './ThumbBar'

interface BackOfficeLayoutProps {
  title: string
  /** Pages name it for other frames; this one has no room for it. */
  subtitle?: string
  children: ReactNode
}

/** The frame of every page of the back office. */
export function BackOfficeLayout({ title, children }: BackOfficeLayoutProps) {
  const { isDemoMode } = usePortalContext()
  useTopOfPage()
  return (
    <SidebarFrame>
      <ModulePalette />
      <AppSidebar />
      {/* A list that fills the page scrolls by itself: then the window has nothing left to scroll. */}
      <div
        className={cn(
          'flex min-w-0 grow flex-col pb-(--foot) has-[[data-foot-bar]]:[&>footer]:hidden',
          'has-[[data-fills-page]]:h-dvh has-[[data-fills-page]]:[&>footer]:hidden',
        )}
      >
        <header className="sticky top-0 z-30 flex min-h-14 items-center gap-2 border-b bg-card px-3 text-card-foreground">
          <SidebarTrigger className="max-sm:hidden" />
          <HeaderPlace title={title} />
          <HeaderTools />
        </header>
        {isDemoMode && <DemoBanner />}
        <SandboxBanner />
        {/* A record's changes wait at the foot of the window, however short its form is. */}
        <main
          className={cn(
            'w-full max-w-[100rem] grow space-y-4 self-center p-4 lg:p-6',
            'has-[[data-foot-bar]]:flex has-[[data-foot-bar]]:flex-col has-[[data-foot-bar]]:pb-0!',
            'has-[[data-fills-page]]:flex has-[[data-fills-page]]:min-h-0 has-[[data-fills-page]]:flex-col has-[[data-fills-page]]:pb-0',
          )}
        >
          <PrintHeading />
          {children}
        </main>
        <AppLegalFooter />
      </div>
      <ThumbBar />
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
