import '@testing-library/jest-dom/vitest'
import { cleanup, configure } from '@testing-library/react'
import { afterEach, vi } from 'vitest'
import { PATIENCE_MS } from './patience'

configure({ asyncUtilTimeout: PATIENCE_MS })

// The simulated page has no width: it counts as a wide one.
vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: false }))

// Nothing has a size there either, so nothing changes it.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    unobserve() {}
    disconnect() {}
  },
)

// And nothing lies anywhere.
if (globalThis.document) document.elementFromPoint = () => null

afterEach(cleanup)
