/*
 * Replaces the sign-up steps with a closing message once the sales team has been told. The text is
 * the caller's, since it differs with the reason, and role="status" lets screen readers announce
 * it without moving the focus.
 */
import { Button } from '@/ui/Button'
import { PageHeading } from '@/ui/page/PageHeading'

interface SalesNoticeProps {
  text: string
  onBack: () => void
  onSwitchToLogin: () => void
}

/** The end of the way for who can't open a company by himself. */
export function SalesNotice({ text, onBack, onSwitchToLogin }: SalesNoticeProps) {
  return (
    <div role="status">
      <PageHeading className="font-semibold text-xl tracking-[-0.01em]">We'll be in touch</PageHeading>
      <p className="mt-1 mb-6 text-pretty text-muted-foreground">{text}</p>
      <div className="grid grid-cols-2 gap-2">
        <Button variant="outline" size="lg" onClick={onBack}>
          Back
        </Button>
        <Button variant="outline" size="lg" onClick={onSwitchToLogin}>
          Sign In Instead
        </Button>
      </div>
    </div>
  )
}
