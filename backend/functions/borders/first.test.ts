/*
 * Tries one share of the requests, then a kiosk in the shop that `tryBorders` opens.
 */
import { it } from 'vitest'
import { tryBorders, tryKiosk } from './borders'

tryBorders(import.meta.filename)

it('shows a kiosk its menu alone, and lets it settle no order but its own', tryKiosk)
