/*
 * Greets somebody whose company has just been opened and tells him to verify his address before he
 * signs in. Name, address and business arrive in the router's location state, put there by the
 * launch step, so the page makes no request. Each of them may be absent, and the texts then fall
 * back to general wording.
 */
import { Link, useLocation } from 'react-router'
import { buttonVariants } from '@/ui/Button'
import { AuthFrame } from '../AuthFrame'

/**
 * All fields are optional because the location state is only cast to this type and not checked,
 * and somebody may open the page without coming from the sign-up.
 */
interface SignedUp {
  email?: string
  full_name?: string
  business_name?: string
}

/**
 * The sentences serve as React keys too, so no two of them may be the same.
 */
const NEXT = [
  'Click the verification link in your email.',
  'Sign in with the email and password you just chose.',
  'Complete the onboarding wizard — your store, products, and first terminal.',
  "Start ringing up sales. We'll guide you the whole way.",
]

const HELP = [
  {
    title: 'Quick-start guide',
    text: 'After verifying, our onboarding wizard walks you through your first store, menu, and terminal in minutes.',
  },
  { title: "We're here to help", text: 'Live chat, email and telephone support come with every plan.' },
]

/** What somebody does who has just opened a company. */
export default function SignupWelcomePage() {
  // The state is null when the page is reached without any, for example by typing its address, and
  // destructuring null would throw.
  const { email, full_name, business_name } = (useLocation().state ?? {}) as SignedUp
  // Takes the part before the first space: " Thandi Nkosi " is trimmed and gives "Thandi". A name
  // of spaces only leaves an empty string, which "||" turns into "there" where "??" would let it
  // through.
  const firstName = full_name?.trim().split(' ')[0] || 'there'
  return (
    <AuthFrame
      title={`Welcome to Tillora, ${firstName}!`}
      text={`Your account has been created successfully.${business_name ? ` ${business_name} is ready for you.` : ''}`}
    >
      <div className="grid gap-6">
        <section className="rounded-lg bg-muted px-4 py-3">
          <h2 className="mb-1 font-semibold">Verify your email to get started</h2>
          <p>
            We've sent a verification link to{' '}
            <b className="break-words font-medium">{email || 'your inbox'}</b>. Click the link in that email
            to activate your account and sign in.
          </p>
          <ul className="mt-2 grid list-disc gap-1 pl-4 text-muted-foreground">
            <li>
              Check your <b className="font-medium">Inbox</b> for an email from Tillora
            </li>
            <li>
              Don't see it? Check your <b className="font-medium">Spam / Junk</b> folder — and mark it "Not
              Spam" so future emails come through
            </li>
            <li>The link is valid for 24 hours. After clicking it, return here to sign in.</li>
          </ul>
        </section>
        <section>
          <h2 className="mb-1 font-semibold">What happens next</h2>
          <ol className="grid list-decimal gap-1 pl-4">
            {NEXT.map((step) => (
              <li key={step}>{step}</li>
            ))}
          </ol>
        </section>
        <dl className="grid gap-4 sm:grid-cols-2">
          {HELP.map(({ title, text }) => (
            <div key={title}>
              <dt className="font-medium">{title}</dt>
              <dd className="text-muted-foreground text-xs">{text}</dd>
            </div>
          ))}
        </dl>
        <div className="grid grid-cols-2 gap-2">
          <Link to="/" className={buttonVariants({ variant: 'outline', size: 'lg' })}>
            Back to Home
          </Link>
          <Link to="/auth" className={buttonVariants({ size: 'lg' })}>
            Go to Sign In
          </Link>
        </div>
        <p className="text-muted-foreground text-xs">
          Didn't receive the email after a few minutes? Try signing in — we'll offer to resend the
          verification link.
        </p>
      </div>
    </AuthFrame>
  )
}
