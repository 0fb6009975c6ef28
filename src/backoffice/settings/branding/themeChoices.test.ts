import { expect, it } from 'vitest'
import { hexToHsl, hslToHex, isColour } from './themeChoices'

it.each([
  ['#3b82f6', '217 91% 60%', '#3c83f6'],
  ['#e1e7ef', '214 30% 91%', '#e1e7ef'],
  ['808080', '0 0% 50%', '#808080'],
  ['#FFFF00', '60 100% 50%', '#ffff00'],
  ['#ff0040', '345 100% 50%', '#ff0040'],
  ['white', '217 91% 60%', '#3c83f6'],
])('%s is picked as %s, which the picker shows as %s', (hex, token, shown) => {
  expect([hexToHsl(hex), hslToHex(token)]).toEqual([token, shown])
})

it.each([
  ['217 91% 60%', true, '#3c83f6'],
  ['217.5 91% 60.2%', true, '#3d82f6'],
  ['hsl(217 91% 60%)', false, '#3c83f6'],
  ['217 91 60', false, '#3c83f6'],
  ['217, 91%, 60%', false, '#3b82f6'],
  ['400 91% 60%', false, '#f6b83c'],
  ['blue', false, '#3b82f6'],
])('%s can be saved: %s, and its field shows %s', (text, isSaved, shown) => {
  expect([isColour(text), hslToHex(text)]).toEqual([isSaved, shown])
})
