import type { ReactNode } from 'react'
import { FULL_LOGO_URL } from '@/core/site/brand'
import { PageHeading } from '@/ui/page/PageHeading'
import { AppLegalFooter } from './AppLegalFooter'

interface AuthFrameProps {
  title: string
  text: string
  children: ReactNode
}

/**
 * A form by itself in the middle of the page, and the footer below it. The height is that of the page without a
 * keyboard, so that nothing moves when a phone opens one. A till has it as its launcher is: what is read at the left, what
 * is pressed at the right.
 */
export function AuthFrame({ title, text, children }: AuthFrameProps) {
  return (
    <div className="flex min-h-svh flex-col bg-card text-card-foreground till:relative">
      <main className="grid grow place-items-center px-4 py-4 max-sm:items-start till:lg:grid-cols-2 till:lg:p-0">
        <div className="grid w-full max-w-sm grid-cols-1 till:lg:contents">
          <header className="till:lg:grid till:lg:size-full till:lg:grid-rows-[1fr_auto_auto_1fr] till:lg:border-r till:lg:bg-background till:lg:p-12">
            <img
              src={FULL_LOGO_URL}
              alt="Tillora"
              width={141}
              height={36}
              className="mb-6 till:lg:h-10 till:lg:w-auto"
            />
            <PageHeading className="font-semibold text-xl tracking-[-0.01em] till:text-2xl till:tracking-tight till:lg:text-3xl">
              {title}
            </PageHeading>
            <p className="mb-6 text-muted-foreground text-sm till:mt-1 till:max-w-md till:text-pretty till:text-base">
              {text}
            </p>
          </header>
          <div className="till:lg:w-full till:lg:max-w-sm till:lg:py-4">{children}</div>
        </div>
      </main>
      <AppLegalFooter className="till:lg:absolute till:lg:bottom-0 till:lg:left-8" />
    </div>
  )
}
