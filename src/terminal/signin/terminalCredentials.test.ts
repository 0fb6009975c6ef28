/*
 * Checks how credentials are read from a launch link and from a scanned code, including what
 * happens to halves and to unreadable text.
 */
import { expect, it } from 'vitest'
import { launchCredentials, readQrText } from './terminalCredentials'

const encoded = (text: string) => Buffer.from(text).toString('base64url')
const link = (username: string, password: string) => `tu=${username}&tp=${password}`
/**
 * This password encodes to 'cD9-c3M-d8O2cmQ', so the '-' has to be turned back into '+'. The
 * accented letters take two bytes each in UTF-8.
 */
const credentials = { username: 'till-é', password: 'p?~ss>wörd' }
const full = link(encoded(credentials.username), encoded(credentials.password))

// 'fj4+' arrives as 'fj4 ' and must still give '~>>'. One unreadable value makes the whole result
// null.
it.each([
  ['behind the "#"', { search: '', hash: `#${full}` }, credentials],
  ['in the query, as older links have them', { search: `?force=1&${full}`, hash: '' }, credentials],
  [
    'in plain base64, whose plus a query turns into a blank',
    { search: `?${link('fj4+', 'Pz8/')}`, hash: '' },
    {
      username: '~>>',
      password: '???',
    },
  ],
  ['half of them', { search: `?tu=${encoded('till')}`, hash: '' }, null],
  ['unreadable', { search: '', hash: `#${link(encoded('till'), '%%%')}` }, null],
  ['none', { search: '?force=1', hash: '' }, null],
])('reads the credentials of a launch link: %s', (_, address, expected) => {
  expect(launchCredentials(address)).toEqual(expected)
})

// 'null' is valid JSON and thus 'incomplete'; only text that doesn't parse is 'not ours'.
it.each([
  [
    '{"terminal_code":"T1","username":"till","password":"secret-1"}',
    { username: 'till', password: 'secret-1' },
  ],
  ['{"type":"staff_login","code":"1234","name":"Thabo"}', 'staff badge'],
  ['{"username":"till"}', 'incomplete'],
  ['{"username":"till","password":12345678}', 'incomplete'],
  ['null', 'incomplete'],
  ['https://example.co.za/menu', 'not ours'],
])('tells what a code holds: %s', (text, expected) => {
  expect(readQrText(text)).toEqual(expected)
})
