import { createTransport } from 'nodemailer'
import { type Carrier, Refused, type Waiting } from './deliver'

type Setting = (name: string) => string | undefined

const PATIENCE_MS = 30_000

/** By SMTP: `MAIL_URL` is the server with its user and password, such as `smtps://user:password@mail.example`. */
function mailCarrier(url: string, from: string): Carrier {
  const transport = createTransport(
    { url, pool: true, connectionTimeout: PATIENCE_MS, socketTimeout: PATIENCE_MS },
    { from },
  )
  return async ({ id, recipient, cc, subject, body, html, attachments }: Waiting) => {
    try {
      await transport.sendMail({
        // A mail that is sent again, because nobody heard that it had arrived, is the same mail.
        messageId: `<outbox-${id}@${from.replace(/^.*@|>.*$/g, '')}>`,
        to: recipient,
        cc,
        subject: subject ?? '',
        text: body,
        html: html ?? undefined,
        attachments: attachments.map((file) => ({ ...file, encoding: 'base64' })),
      })
    } catch (error) {
      const { responseCode, message } = error as Error & { responseCode?: number; code?: string }
      // A wrong password of ours is answered with 535: that is mended here, and the mail can wait.
      if (responseCode && responseCode >= 550 && responseCode < 560) throw new Refused(message)
      throw error
    }
  }
}

/** By a gateway that takes `{ id, to, text }` as JSON: a few lines in front of whichever company sends them. */
function gatewayCarrier(url: string, key: string | undefined): Carrier {
  return async ({ id, recipient, subject, body }: Waiting) => {
    const response = await fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...(key && { authorization: `Bearer ${key}` }) },
      body: JSON.stringify({ id: `outbox-${id}`, to: recipient, subject, text: body }),
      signal: AbortSignal.timeout(PATIENCE_MS),
    })
    if (response.ok) return
    const text = `${response.status} ${(await response.text()).slice(0, 200)}`
    if (response.status === 400 || response.status === 422) throw new Refused(text)
    throw new Error(text)
  }
}

/** For each kind of message whose settings are there. */
export function carriersOf(setting: Setting): Partial<Record<Waiting['kind'], Carrier>> {
  const [mail, from, sms, push] = ['MAIL_URL', 'MAIL_FROM', 'SMS_GATEWAY_URL', 'PUSH_GATEWAY_URL'].map(
    setting,
  )
  return {
    ...(mail && from && { email: mailCarrier(mail, from) }),
    ...(sms && { sms: gatewayCarrier(sms, setting('SMS_GATEWAY_KEY')) }),
    ...(push && { push: gatewayCarrier(push, setting('PUSH_GATEWAY_KEY')) }),
  }
}
