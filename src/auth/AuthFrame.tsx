import type { ReactNode } from 'react'
import { FULL_LOGO_URL } from '@/site/brand'
import { PageHeading } from '@/ui/PageHeading'
import { AppLegalFooter } from './AppLegalFooter'

interface AuthFrameProps {
  title: string
  text: string
  children: ReactNode
}

/**
 * A form by itself in the middle of the page, and the footer below it. The height is that of the page without a
 * keyboard, so that nothing moves when a phone opens one. A till's form stands on a card.
 */
export function AuthFrame({ title, text, children }: AuthFrameProps) {
  return (
    <div className="flex min-h-svh flex-col bg-card text-card-foreground till:bg-transparent till:bg-linear-to-b till:from-primary/8 till:to-50% till:to-transparent till:text-foreground">
      <main className="grid grow place-items-center px-4 py-4 max-sm:items-start till:pt-10">
        <div className="grid w-full max-w-sm grid-cols-1 gap-6">
          <img
            src={FULL_LOGO_URL}
            alt="Tillora"
            width={141}
            height={36}
            className="till:justify-self-center"
          />
          <div className="till:rounded-lg till:border till:bg-card till:p-6 till:text-card-foreground till:shadow-[0_16px_40px_-20px_rgb(15_23_42/0.25)] till:sm:p-8">
            <PageHeading className="font-semibold text-xl tracking-[-0.01em] till:text-2xl till:tracking-tight">
              {title}
            </PageHeading>
            <p className="mb-6 text-muted-foreground text-sm till:mt-1">{text}</p>
            {children}
          </div>
        </div>
      </main>
      <AppLegalFooter />
    </div>
  )
}
