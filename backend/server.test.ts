import { request } from 'node:http'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend } from './testing'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const post = (path: string, body: string, headers: Record<string, string> = {}) =>
  fetch(backend.url + path, {
    method: 'POST',
    body,
    headers: { apikey: backend.anonKey, 'content-type': 'application/json', ...headers },
  })

describe('bad requests', () => {
  it.each([
    ['malformed JSON', () => post('/auth/v1/token?grant_type=password', '{"email":'), 400, 'bad_json'],
    [
      'a body over 15 MB',
      () => post('/functions/v1/log-error', 'x'.repeat(16 * 1024 * 1024)),
      413,
      'payload_too_large',
    ],
    ['an unknown address', () => fetch(`${backend.url}/nowhere`), 404, 'not_found'],
    ['an unknown function', () => post('/functions/v1/no-such-function', '{}'), 404, 'NOT_FOUND'],
    ['a path in place of a name', () => post('/functions/v1/..%2Fserver', '{}'), 404, 'NOT_FOUND'],
  ])('answers %s with its own code and stays up', async (_, send, status, code) => {
    const response = await send()
    const body = await response.json()
    expect([response.status, body.error_code ?? body.code]).toEqual([status, code])
    expect((await fetch(`${backend.url}/auth/v1/health`, { headers: { apikey: backend.anonKey } })).ok).toBe(
      true,
    )
  })

  it("doesn't take it for a fault of its own when a client breaks off", async () => {
    const logged = vi.spyOn(console, 'error')
    const headers = { apikey: backend.anonKey, 'content-length': 1000 }
    for (const path of ['/storage/v1/object/avatars/a.png', '/rest/v1/sales', '/functions/v1/log-error']) {
      const upload = request(backend.url + path, { method: 'POST', headers }).on('error', () => {})
      await new Promise((sent) => upload.write('{', sent))
      await new Promise((arrived) => setTimeout(arrived, 100))
      upload.destroy()
    }
    await new Promise((noticed) => setTimeout(noticed, 200))
    expect(logged).not.toHaveBeenCalled()
    logged.mockRestore()
  })

  it('refuses a key of another deployment', async () => {
    const response = await fetch(`${backend.url}/auth/v1/health`, { headers: { apikey: 'other-key' } })
    expect(response.status).toBe(401)
  })

  it('lets a page of another origin call', async () => {
    const response = await fetch(`${backend.url}/functions/v1/log-error`, {
      method: 'OPTIONS',
      headers: {
        origin: 'https://shop.example.co.za',
        'access-control-request-method': 'POST',
        'access-control-request-headers': 'apikey,authorization,content-type,x-client-info',
      },
    })
    expect(response.status).toBe(204)
    expect(response.headers.get('access-control-allow-origin')).toBe('*')
    expect(response.headers.get('access-control-allow-headers')).toContain('x-client-info')
  })
})

describe('the tables', () => {
  it('show people their own company, and a visitor none', async () => {
    const [tenant] = await Promise.all([newTenant(backend), newTenant(backend)])
    const owner = await clientFor(backend, tenant.people.customer_admin)
    const { data } = await owner.from('branches').select('id, customers(id)')
    expect(data).toEqual([{ id: tenant.branchId, customers: { id: tenant.id } }])
    const visitor = await clientFor(backend)
    expect((await visitor.from('branches').select('id')).error?.code).toBe('42501')
  })

  it('refuse a token that has run out in the words that the screens look for', async () => {
    const token = await backend.context.signToken({ role: 'authenticated' }, -1)
    const response = await fetch(`${backend.url}/rest/v1/branches`, {
      headers: { apikey: backend.anonKey, authorization: `Bearer ${token}` },
    })
    expect(response.status).toBe(401)
    expect(await response.json()).toMatchObject({ code: 'PGRST301', message: 'JWT expired' })
  })
})
