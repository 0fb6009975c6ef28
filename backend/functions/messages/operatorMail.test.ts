/*
 * Checks two mails against a shared test backend: the alert to the operator about critical errors,
 * and the welcome to a new person. Both tests call the functions as a client would and then read
 * the messages that were sent. The limits are seen from outside, by how many messages arrive.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, messagesTo, newPerson, startTestBackend } from '../../testing'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend({ settings: { TILLORA_ALERT_EMAIL: 'Alerts@tillora.test' } })
})
afterAll(() => backend.close())

it('tells the operator once of each critical cause, and leaves a flood to itself', async () => {
  const till = await clientFor(backend)
  const alert = async (error_message: string) => {
    const body = { error_type: 'REACT_CRASH', error_message, severity: 'critical', context: { page: '/pos' } }
    return (await till.functions.invoke('send-critical-error-alert', { body })).data
  }
  const words = 'abcdefghijklmnopqrstuvwxy'
  // The two texts differ only in their number and count as one cause, so the second is answered
  // with `sent: false`.
  expect(await alert('Order 17 is gone')).toEqual({ ok: true, sent: true })
  expect(await alert('Order 18 is gone')).toEqual({ ok: true, sent: false })
  // These are 25 further causes. With the first alert that makes 26, of which 20 are mailed.
  for (const word of words) await alert(`Crash ${word}`)
  const messages = await messagesTo(backend, 'alerts@tillora.test')
  expect(messages).toHaveLength(20)
  expect(messages.at(-1)).toMatchObject({ subject: 'Critical error: REACT_CRASH' })

  // Gives the logged alerts another sender address. That the next alert goes out again shows that
  // the limit of 20 is counted for each address.
  await backend.context.db.query(
    `update email_audit_log set metadata = metadata || '{"address": "203.0.113.7"}' where template_name = 'critical_error_alert'`,
  )
  expect(await alert('Sale paid twice')).toEqual({ ok: true, sent: true })
})

it('welcomes a person once, however often they sign in', async () => {
  const person = await newPerson(backend, 'customer_admin')
  const client = await clientFor(backend, person)
  // The calls run at the same time on purpose: one after the other, they would not show whether
  // two can both take themselves for the first.
  await Promise.all([1, 2, 3].map(() => client.functions.invoke('send-welcome-email')))
  expect(await messagesTo(backend, person.email)).toMatchObject([{ subject: 'Welcome to Tillora' }])
  const visitor = await (await clientFor(backend)).functions.invoke('send-welcome-email')
  expect(visitor.error?.context.status).toBe(401)
})
