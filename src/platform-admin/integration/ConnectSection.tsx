import type { ReactNode } from 'react'
import { Section } from '@/ui/Section'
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
            Accept payments via Zapper QR codes at POS. Contact Zapper at{' '}
            <Outside to="https://www.zapper.com/">zapper.com</Outside> to become a merchant.
          </p>
        </Section>
        <Section title="Yoco Payments">
          <p>
            Accept card payments via Yoco card machines. Yoco supports Visa, Mastercard, and Amex. Sign up at{' '}
            <Outside to="https://www.yoco.com/">yoco.com</Outside> and get your Yoco card machine.
          </p>
        </Section>
      </div>
    </div>
  )
}
