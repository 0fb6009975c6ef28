/*
 * Offers the application for installation in the best way the browser allows. Once it is
 * installed, the page leads to the terminal; while the browser has an offer open, a button takes
 * it up; otherwise written steps for the device are shown. The link to go on in the browser is
 * there in all three cases.
 */
import { CircleCheck, Download } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { Button, buttonVariants } from '@/ui/Button'
import { Card } from '@/ui/page/Card'
import { PageHeading } from '@/ui/page/PageHeading'
import { TERMINAL_SIGN_IN } from '../routes/routes'
import { isAppleTouchDevice, isWebKit } from '../shell/platform'
import { useInstallPrompt } from './useInstallPrompt'

export default function InstallPage() {
  // `install` is null until the browser makes its offer, so the written steps can come first and
  // give way to the button. It is null again once the button is pressed: whoever declines sees the
  // steps.
  const { installed, install } = useInstallPrompt()

  return (
    <main className="mx-auto grid min-h-dvh max-w-md content-center gap-6 p-6">
      <header className="grid justify-items-center gap-2 text-center">
        <img src="/icons/icon-192.png" alt="Tillora" className="size-16 rounded-lg" />
        <PageHeading className="font-heading font-semibold text-2xl">Install Tillora</PageHeading>
        <p className="text-balance text-muted-foreground">
          Install the POS terminal as a standalone app on your device
        </p>
      </header>
      {installed ? (
        <Card className="grid justify-items-center gap-4 p-6">
          <p className="flex items-center gap-2 font-medium text-success">
            <CircleCheck aria-hidden className="size-5" /> App is installed!
          </p>
          <Link to={TERMINAL_SIGN_IN} className={buttonVariants({ size: 'lg' })}>
            Open Terminal
          </Link>
        </Card>
      ) : install ? (
        <Card className="grid gap-3 p-6 text-center">
          <Button size="lg" onClick={install}>
            <Download /> Install Tillora
          </Button>
          <Note>Installs to your home screen / app drawer. Updates automatically — no reinstall needed.</Note>
        </Card>
      ) : (
        <Instructions />
      )}
      <Link
        to={TERMINAL_SIGN_IN}
        className="justify-self-center text-muted-foreground underline-offset-4 hover:underline"
      >
        Continue in browser instead →
      </Link>
    </main>
  )
}

/**
 * Picks one set of steps by asking about the device from the narrowest case to the widest. The
 * first match wins, so the order of the questions matters.
 */
function Instructions() {
  // Asked before the question about WebKit further down: iPhones and iPads run on WebKit too, and
  // must not be told to use the Dock of a Mac.
  if (isAppleTouchDevice()) {
    return (
      <Steps title="Install on iPhone / iPad">
        <li>
          Open this page in <b>Safari</b> (not Chrome)
        </li>
        <li>
          Tap the <b>Share</b> button
        </li>
        <li>
          Scroll down and tap <b>Add to Home Screen</b>
        </li>
        <li>
          Tap <b>Add</b> to confirm
        </li>
      </Steps>
    )
  }
  if (/android/i.test(navigator.userAgent)) {
    return (
      <Steps title="Install on Android" note="Auto-updates the moment we publish. No Play Store required.">
        <li>
          Open this page in <b>Chrome</b>
        </li>
        <li>Tap the menu (⋮) in the top-right corner</li>
        <li>
          Tap <b>Install app</b> or <b>Add to Home screen</b>
        </li>
        <li>Confirm — Tillora appears in your app drawer like any other app</li>
      </Steps>
    )
  }
  // With touch devices gone, WebKit is taken to mean Safari on a Mac, which installs from its File
  // menu.
  if (isWebKit()) {
    return (
      <Steps title="Install on Mac">
        <li>
          Open the <b>File</b> menu of Safari
        </li>
        <li>
          Choose <b>Add to Dock</b>
        </li>
        <li>
          Press <b>Add</b> to confirm
        </li>
      </Steps>
    )
  }
  // What is left gets the steps for Chrome and Edge, whatever the browser is.
  return (
    <Steps
      title="Install on Desktop"
      note="For full POS hardware (receipt printers, cash drawer) install the Windows desktop build from the downloads page instead."
    >
      <li>Open Chrome / Edge browser menu (⋮)</li>
      <li>
        Select <b>Install app</b> or look for the install icon in the address bar
      </li>
      <li>Confirm installation</li>
    </Steps>
  )
}

/**
 * The children must be list items, since they go straight into a numbered list. Without a note the
 * line under it is left out.
 */
function Steps({ title, note, children }: { title: string; note?: string; children: ReactNode }) {
  return (
    <Card className="grid gap-3 p-6">
      <h2 className="font-semibold text-base">{title}</h2>
      <ol className="list-decimal space-y-2 pl-5 marker:text-muted-foreground">{children}</ol>
      {note && <Note>{note}</Note>}
    </Card>
  )
}

const Note = ({ children }: { children: ReactNode }) => (
  <p className="text-muted-foreground text-xs">{children}</p>
)
