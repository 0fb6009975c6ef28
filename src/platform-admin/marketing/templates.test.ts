/*
 * Checks that previewOf drops script and iframe elements and inline event handlers while plain
 * formatting stays.
 */
import { expect, it, vi } from 'vitest'
import { previewOf } from './templates'

// Importing templates loads the client, but previewOf never uses it.
vi.mock('@/core/backendClient', () => ({}))

it('previews a template without what could act', () => {
  const body_html =
    '<p onclick="steal()">Hello <strong>you</strong></p><script>steal()</script><svg onload="steal()"></svg><iframe src="/"></iframe>'
  const page = previewOf({ body_html })
  expect(page).toContain('<p>Hello <strong>you</strong></p>')
  expect(page).not.toMatch(/steal|iframe/)
})
