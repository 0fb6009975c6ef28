/*
 * Shows one company's policies to its customers, found by the customer id in the route. The outer
 * page draws only the frame and the legal footer, while the inner part reads the policies and
 * chooses between a skeleton, a problem text and the texts themselves. What the company left blank
 * is omitted rather than shown as an empty heading.
 */
import { useParams } from 'react-router'
import { AppLegalFooter } from '@/auth/AppLegalFooter'
import { PageHeading } from '@/ui/page/PageHeading'
import { Skeleton } from '@/ui/page/Skeleton'
import { guestText, isRefused, readPolicies } from '../join/customerAppApi'
import { JoinProblem } from '../join/JoinFrame'
import { useAnswer } from '../join/useAnswer'

export default function CompanyPoliciesPage() {
  // The id is also the key of the part below, so another company's address mounts it anew and no
  // state of the former one is carried over.
  const { customerId = '' } = useParams()
  return (
    <div className="flex min-h-dvh flex-col bg-card text-card-foreground">
      <main className="mx-auto w-full max-w-3xl grow px-4 py-8 sm:px-6">
        <Policies key={customerId} customerId={customerId} />
      </main>
      <AppLegalFooter />
    </div>
  )
}

/** What a company says to its customers of their personal information, in its own words. */
function Policies({ customerId }: { customerId: string }) {
  const { data, error, isLoading, retry } = useAnswer(() => readPolicies(customerId))
  if (isLoading) return <Skeleton role="status" aria-label="Loading" className="h-64" />
  // A refusal gets no retry button; other failures can be asked again.
  if (!data) return <JoinProblem text={guestText(error)} onRetry={isRefused(error) ? undefined : retry} />
  const { company, registration, officer, officerEmail, officerPhone } = data
  // Blank texts drop out: cookies of two spaces trim to nothing, so only privacy and terms remain.
  // Privacy alone carries a version, so the other sections never show that line.
  const texts = [
    { id: 'privacy', title: 'Privacy Policy', text: data.privacy, version: data.version },
    { id: 'cookies', title: 'Cookie Policy', text: data.cookies },
    { id: 'terms', title: 'Terms of Service', text: data.terms },
  ].filter(({ text }) => text?.trim())
  return (
    <>
      <PageHeading className="font-semibold text-2xl">{company}</PageHeading>
      {registration && <p className="text-muted-foreground text-sm">Registration No. {registration}</p>}
      {texts.map(({ id, title, text, version }) => (
        <section key={id} id={id} className="mt-8 text-base leading-relaxed">
          <h2 className="font-semibold text-xl">{title}</h2>
          {version && <p className="text-muted-foreground text-sm">Version {version}</p>}
          <p className="wrap-anywhere mt-3 whitespace-pre-wrap">{text}</p>
        </section>
      ))}
      {(officer || officerEmail || officerPhone) && (
        <address className="mt-10 border-t pt-6 text-sm not-italic">
          <h2 className="font-semibold">Information Officer</h2>
          {[officer, officerEmail, officerPhone].filter(Boolean).map((line) => (
            <p key={line}>{line}</p>
          ))}
        </address>
      )}
    </>
  )
}
