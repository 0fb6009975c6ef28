/*
 * Checks two kinds of mail that must not repeat: the alert to the operator and the welcome to a
 * person. Both cases share one backend, whose alert address is set with a capital letter but
 * looked up in lower case.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, messagesTo, newPerson, startTestBackend } from '../testing'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend({ settings: { TILLORA_ALERT_EMAIL: 'Alerts@tillora.test' } })
})
afterAll(() => backend.close())

it('tells the operator of a critical error once, and stops when alerts flood in', async () => {
  const till = await clientFor(backend)
  // Only the message varies between calls, so it alone makes one error differ from another here.
  const alert = async (error_message: string) => {
    const body = { error_type: 'REACT_CRASH', error_message, severity: 'critical', context: { page: '/pos' } }
    return (await till.functions.invoke('send-critical-error-alert', { body })).data
  }
  expect(await alert('No price list')).toEqual({ ok: true, sent: true })
  expect(await alert('No price list')).toEqual({ ok: true, sent: false })
  // With the first alert these make 26 different errors, yet only 20 mails may go out.
  for (let count = 0; count < 25; count++) await alert(`Crash ${count}`)
  const messages = await messagesTo(backend, 'alerts@tillora.test')
  expect(messages).toHaveLength(20)
  expect(messages.at(-1)).toMatchObject({ subject: 'Critical error: REACT_CRASH' })
})

it('welcomes a person once, however often they sign in', async () => {
  const person = await newPerson(backend, 'customer_admin')
  const client = await clientFor(backend, person)
  // Sent at the same time, so that no call can count on another having finished.
  await Promise.all([1, 2, 3].map(() => client.functions.invoke('send-welcome-email')))
  expect(await messagesTo(backend, person.email)).toMatchObject([{ subject: 'Welcome to Tillora' }])
  const visitor = await (await clientFor(backend)).functions.invoke('send-welcome-email')
  expect(visitor.error?.context.status).toBe(401)
})
