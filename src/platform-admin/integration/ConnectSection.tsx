import type { ReactNode } from 'react'
import { Badge } from '@/ui/figures/Badge'
import { Section } from '@/ui/page/Section'
import { TqOnlinePairingCard } from './TqOnlinePairingCard'

function Outside({ to, children }: { to: string; children: ReactNode }) {
  return (
    <a
      href={to}
      target="_blank"
      rel="noreferrer"
      className="focus-ring rounded-sm underline underline-offset-4"
    >
      {children}
    </a>
  )
}

export function ConnectSection() {
  return (
    <div className="grid gap-4 lg:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]">
      <TqOnlinePairingCard />
      <div className="space-y-4">
        <Section title="Zapper QR Payments">
          <p>
            Accept payments via Zapper QR codes at POS. Customers scan a QR code on the terminal to pay
            instantly.
          </p>
          <p className="mt-2">
            To enable: contact Zapper at <Outside to="https://www.zapper.com/">zapper.com</Outside> to get
            your Merchant ID and API key.
          </p>
        </Section>
        <Section title="Yoco Payments">
          <p>Accept card payments via Yoco card machines. Yoco supports Visa, Mastercard, and Amex.</p>
          <p className="mt-2 font-semibold">Setup Steps:</p>
          <ol className="list-inside list-decimal space-y-1">
            <li>
              Sign up at <Outside to="https://www.yoco.com/">yoco.com</Outside> and get your Yoco card machine
            </li>
            <li>
              Go to <Outside to="https://developer.yoco.com/">developer.yoco.com</Outside> to get your API
              keys
            </li>
          </ol>
          <div className="mt-3 flex flex-wrap gap-2">
            {['Checkout API', 'Yoco API', 'Webhooks'].map((name) => (
              <Badge key={name} variant="outline">
                {name}
              </Badge>
            ))}
          </div>
        </Section>
      </div>
    </div>
  )
}
