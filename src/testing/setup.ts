import '@testing-library/jest-dom/vitest'
import { cleanup } from '@testing-library/react'
import { afterEach, vi } from 'vitest'

// The simulated page has no width: it counts as a wide one.
vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: false }))

afterEach(cleanup)
