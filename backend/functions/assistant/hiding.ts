import type { AskCall } from '../runtime/define'

const HIDDEN = '[hidden]'

export interface Hidden {
  /** Whose people's names to look for. */
  tenantId?: string | null
  /** Names that were given, such as a visitor's. */
  names?: readonly string[]
  /** Words that are no secret, beside those of the help centre. */
  known: string
}

/** What people ask with, whatever it is about. */
const EVERYDAY = `hello hi hey please thanks thank help want wants need needs know like would could may might must tell explain
  show find see look get got give go make use work works happen happens try tried change new old first last next again still
  also too yes no not never always today yesterday tomorrow week month year day time way thing something anything nothing
  morning afternoon evening everything question answer problem picture screenshot wrong right good best better more less many much one two three where when why how`

/** Digits, however they are grouped: the number of a phone, a card, an account or a member, a code, a PIN. */
const NUMBER = /\p{Nd}(?:[\s().+/-]*\p{Nd}){2,}/gu
/** What follows is secret even when it is an everyday word. */
const TOLD =
  /\b(pin|pass(?:word|code|phrase)?|otp|cvv|code|key|secret|token|name)\b((?:\s*[:=]|\s+(?:is|was))+\s*)\S+/giu
const SEVERAL = /\[hidden\](?:[\s,;]*\[hidden\])+/g
const LINK = /\[([^\]]*)\]\([^)]*\)/g
const WORD = /^[\p{L}\p{M}]+(?:['’/&-][\p{L}\p{M}]+)*$/u

/**
 * What people type, as it may leave the house. A list of what to take out would miss the next name or password, so only words
 * stay that our own texts use: the rest says nothing to somebody who words what we have found.
 */
export async function hideFrom(
  read: AskCall<unknown>['read'],
  texts: readonly string[],
  { tenantId, names = [], known }: Hidden,
): Promise<string[]> {
  const marked = texts.map((text) =>
    text.replace(LINK, '$1').replace(NUMBER, HIDDEN).replace(TOLD, `$1$2${HIDDEN}`),
  )
  const words = new Set(marked.flatMap(tokensOf).flatMap(({ core, isFirst }) => partsOf(core, isFirst)))
  const found = await read<{ word: string }>('select word from internal.private_words($1, $2, $3) as word', [
    [...words],
    tenantId ?? null,
    `${EVERYDAY}\n${known}`,
  ])
  const secret = new Set(found.map(({ word }) => word))
  const given = new Set(
    names
      .join(' ')
      .toLowerCase()
      .split(/[^\p{L}\p{M}]+/u),
  )
  const mayStay = ({ core, isFirst }: Token) =>
    core === HIDDEN ||
    !/[\p{L}\p{Nd}@]/u.test(core) ||
    /^R?\p{Nd}{1,2}%?$/u.test(core) ||
    (WORD.test(core) &&
      partsOf(core, isFirst).every((word) => !secret.has(word) && !given.has(word.toLowerCase())))
  return marked.map((text) =>
    tokensOf(text)
      .map((token) => token.before + (mayStay(token) ? token.core : HIDDEN) + token.after)
      .join('')
      .replace(SEVERAL, HIDDEN),
  )
}

interface Token {
  before: string
  core: string
  after: string
  /** The first word of a sentence has a capital that says nothing. */
  isFirst: boolean
}

function tokensOf(text: string): Token[] {
  const pieces = text.matchAll(/([\s"'“”‘’(*]*)(\[hidden\]|\S*?)([.,;:!?)*"'“”‘’]*(?:\s+|$))/gu)
  let isFirst = true
  return [...pieces].map(([, before = '', core = '', after = '']) => {
    const token = { before, core, after, isFirst }
    isFirst = /[.!?\n:]/.test(after)
    return token
  })
}

/** "Isn't" and "we'll" are everybody's. */
const SHORTENED = /(\p{L}+n['’]t|['’](?:s|m|d|re|ve|ll))$/iu

const partsOf = (core: string, isFirst: boolean): string[] =>
  core
    .replace(SHORTENED, '')
    .split(/['’/&-]/)
    .filter(Boolean)
    .map((word) => (isFirst ? word.toLowerCase() : word))
