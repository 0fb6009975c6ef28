/*
 * Shows the operator's contact details beside a form that sends an enquiry to the send-lead
 * function. The fields hold their own values; on submit they are read once through FormData,
 * checked by problemOf and posted with callPublicFunction. Every outcome is told under one
 * notification id. The form is emptied only after the call has succeeded, so a refused or failed
 * message can be sent again without retyping. Other sections link here by #contact.
 */
import { Clock, type LucideIcon, Mail, MapPin, Phone, Send } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { isE164Phone, localPhoneDigits, normalizePhoneE164 } from '@/shared/phone'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { notify } from '@/ui/layers/toast'
import { Band, BandHeading } from '../../Band'
import { CLAIMS } from '../../content/claims'
import { ENQUIRIES } from '../../content/enquiries'
import { NativeSelect } from '../../NativeSelect'
import { OPERATOR_DETAILS } from '../../operator'
import { callPublicFunction, PublicRefusal } from '../../siteApi'
import { siteButton } from '../../siteButton'

/**
 * A detail with an href becomes a link; one without is plain text, where line breaks in the
 * content are kept.
 */
interface Detail {
  icon: LucideIcon
  title: string
  content: string
  href?: string
}

/**
 * The address is broken after each comma and space, so "Street, Town" takes two lines. It and the
 * office hours have no href, and only the plain text branch of ContactDetail keeps such breaks.
 * Titles serve as keys and must differ.
 */
const DETAILS: Detail[] = [
  { icon: MapPin, title: 'Our Address', content: OPERATOR_DETAILS.address.replaceAll(', ', ',\n') },
  { icon: Phone, title: 'Phone', content: OPERATOR_DETAILS.phone, href: OPERATOR_DETAILS.phoneLink },
  { icon: Mail, title: 'Email', content: OPERATOR_DETAILS.email, href: OPERATOR_DETAILS.emailLink },
  {
    icon: Clock,
    title: 'Office Hours',
    content: 'Mon–Fri: 08:00–17:00\nSat: 09:00–13:00\nSun: Closed',
  },
]

/** Nobody asks for an offer that isn't made. */
const CHOICES = Object.entries(ENQUIRIES).filter(
  ([kind]) => kind !== 'beta' || CLAIMS.betaOffer.value.length > 0,
)

/**
 * In milliseconds: the thanks, with any reference in them, stay for eight seconds.
 */
const THANKS_MS = 8000
/** Each message takes the place of the one before. */
const id = 'contact'

export function ContactSection() {
  return (
    <Band tone="navy" id="contact" inner="max-w-6xl">
      <BandHeading over="Get In Touch">Let's Talk About Your Business</BandHeading>
      <div className="grid gap-10 lg:grid-cols-2 lg:gap-14">
        <ul className="grid content-start gap-7">
          {DETAILS.map((detail) => (
            <ContactDetail key={detail.title} {...detail} />
          ))}
        </ul>
        <div className="rounded-2xl border border-primary/40 bg-primary/10 p-5 sm:p-8">
          <h3 className="mb-5 font-semibold text-xl">Send us a message</h3>
          <ContactForm />
        </div>
      </div>
    </Band>
  )
}

/**
 * The icon is renamed to Icon because JSX takes a lower-case tag for an HTML element.
 */
function ContactDetail({ icon: Icon, title, content, href }: Detail) {
  return (
    <li className="flex gap-4">
      <span
        aria-hidden
        className="grid size-11 shrink-0 place-items-center rounded-lg bg-primary/15 text-primary"
      >
        <Icon className="size-5" />
      </span>
      <div className="min-w-0">
        <h3 className="font-semibold">{title}</h3>
        {href ? (
          <a
            href={href}
            className="touch-area focus-ring wrap-anywhere rounded-sm text-primary hover:underline"
          >
            {content}
          </a>
        ) : (
          <p className="whitespace-pre-line text-muted-foreground">{content}</p>
        )}
      </div>
    </li>
  )
}

/**
 * These names must match the name attributes in ContactForm, since the FormData is cast to this
 * type unchecked. A field left empty arrives as an empty string, not as undefined.
 */
type Lead = Record<'name' | 'surname' | 'company' | 'email' | 'phone' | 'message' | 'enquiry', string>

/** What the browser itself has let through. */
function problemOf({ name, email, phone }: Lead): string | null {
  // The email and phone fields are marked required but the name isn't, so an empty name is caught
  // here. Surname, company, message and enquiry may stay empty.
  if (!name || !email || !phone) return 'Please fill in your name, email and phone number'
  // The normalized number serves the check alone; what gets sent is the local form in the field,
  // such as 0821234567.
  return isE164Phone(normalizePhoneE164(phone)) ? null : 'Phone number must be exactly 10 digits'
}

/** Its fields keep their own texts, so what somebody types before the page's scripts have come isn't lost. */
function ContactForm() {
  // Disables the button while a request is under way, so a second click doesn't send the same lead
  // twice.
  const [sending, setSending] = useState(false)

  async function send(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    // Taken before the await: React clears currentTarget once the event has been handled, and the
    // reset comes later than that.
    const form = event.currentTarget
    const lead = Object.fromEntries(new FormData(form)) as Lead
    const problem = problemOf(lead)
    // Nothing has been sent and sending is still false, so leaving here needs no tidying up.
    if (problem) return void notify.error(problem, { id })

    setSending(true)
    try {
      const { ticket } = await callPublicFunction<{ ticket?: { ticket_number?: string } }>('send-lead', {
        lead_type: 'contact_form',
        ...lead,
      })
      // A successful answer may come without a ticket or its number; the thanks then begin with
      // "We'll get back to you".
      const reference = ticket?.ticket_number ? `Your reference is ${ticket.ticket_number}. ` : ''
      notify.success('Message sent successfully!', {
        description: `${reference}We'll get back to you within 24 hours.`,
        id,
        duration: THANKS_MS,
      })
      // Puts the fields back to their defaults, which works because React doesn't hold their
      // values. The enquiry returns to "Choose an option".
      form.reset()
    } catch (error) {
      // Only a PublicRefusal shows its own message, such as a daily limit; for any other error the
      // title stands alone.
      const description = error instanceof PublicRefusal ? error.message : undefined
      notify.error('Failed to send message', { id, description })
    } finally {
      // Runs after success and failure alike, or the button would stay disabled after a failed
      // call.
      setSending(false)
    }
  }

  return (
    // A browser that sends it by itself, before there are scripts, would write it all into the address: this method doesn't.
    <form method="dialog" onSubmit={send} className="grid gap-4">
      <NativeSelect name="enquiry" aria-label="Enquiry" defaultValue="" className="h-12">
        <option value="">Choose an option</option>
        {CHOICES.map(([kind, label]) => (
          <option key={kind} value={kind}>
            {label}
          </option>
        ))}
      </NativeSelect>
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField name="name" placeholder="Name" autoComplete="given-name" />
        <TextField name="surname" placeholder="Surname" autoComplete="family-name" />
      </div>
      <TextField name="company" placeholder="Company" autoComplete="organization" />
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          name="email"
          type="email"
          required
          maxLength={254}
          placeholder="Email *"
          autoComplete="email"
        />
        <TextField
          name="phone"
          type="tel"
          inputMode="numeric"
          required
          maxLength={undefined}
          pattern="0\d{9}"
          title="10 digits, such as 0821234567"
          placeholder="Phone (10 digits) *"
          autoComplete="tel"
          onChange={({ target }) => {
            // Rewrites the text at each change, so a pasted "+27 82 123 4567" becomes 0821234567
            // and fits the pattern. The field is uncontrolled, so setting the DOM value is enough.
            target.value = localPhoneDigits(target.value)
          }}
        />
      </div>
      <Textarea
        name="message"
        aria-label="Message"
        placeholder="Message"
        maxLength={5000}
        className="min-h-30"
      />
      <button
        type="submit"
        disabled={sending}
        className={siteButton('filled', 'large', 'w-full disabled:opacity-60')}
      >
        <Send aria-hidden /> {sending ? 'Sending...' : 'Send'}
      </button>
    </form>
  )
}

/**
 * The props are spread last so that a field can replace the limit of 100 characters: the email
 * sets 254, and the phone's explicit undefined lifts it. The label is the placeholder without its
 * star, so "Email *" is read out as "Email".
 */
const TextField = ({ placeholder, ...props }: Parameters<typeof Input>[0]) => (
  <Input
    placeholder={placeholder}
    aria-label={placeholder?.replace(' *', '')}
    maxLength={100}
    className="h-12"
    {...props}
  />
)
