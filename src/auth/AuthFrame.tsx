import type { ReactNode } from 'react'
import { FULL_LOGO_URL } from '@/site/brand'
import { Card } from '@/ui/Card'
import { PageHeading } from '@/ui/PageHeading'
import { AppLegalFooter } from './AppLegalFooter'

interface AuthFrameProps {
  title: string
  text: string
  children: ReactNode
}

/**
 * One card in the middle of the page and the footer below it. The height is that of the page without a keyboard,
 * so that nothing moves when a phone opens one.
 */
export function AuthFrame({ title, text, children }: AuthFrameProps) {
  return (
    <div className="flex min-h-svh flex-col bg-linear-to-b from-primary/8 to-50% to-transparent">
      <main className="grid grow place-items-center px-4 pt-10 pb-4 max-sm:items-start">
        <div className="grid w-full max-w-sm grid-cols-1 gap-6">
          <img src={FULL_LOGO_URL} alt="Tillora" width={141} height={36} className="justify-self-center" />
          <Card className="p-6 shadow-[0_16px_40px_-20px_rgb(15_23_42/0.25)] sm:p-8">
            <PageHeading className="font-semibold text-2xl tracking-tight">{title}</PageHeading>
            <p className="mt-1 mb-6 text-muted-foreground text-sm">{text}</p>
            {children}
          </Card>
        </div>
      </main>
      <AppLegalFooter />
    </div>
  )
}
