/*
 * Stores help conversations in one table, a row for each, and reads them back for the history.
 * saveSession inserts a row the first time and gives its id, which the caller must hand back on
 * later saves so that the same row is overwritten. Messages pass through saidMessages and
 * storedMessage on the way in, so rows hold neither greetings nor pictures.
 */
import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import type { PortalScope } from '@/core/portal/portalScope'
import { type Message, type StoredMessage, saidMessages, storedMessage } from './messages'

const MOST_LISTED = 20

/**
 * The narrowest place wins: with both a tenant and a branch the answer is 'branch', with a tenant
 * alone 'customer', with neither 'admin'.
 */
export const portalOf = ({ tenantId, branchId }: Pick<PortalScope, 'tenantId' | 'branchId'>) =>
  branchId ? 'branch' : tenantId ? 'customer' : 'admin'

interface Place {
  userId: string
  context: Pick<PortalScope, 'tenantId' | 'branchId'>
}

/**
 * Keeps a conversation for its history and gives the id of its row. What can't be kept still stands on the screen, and goes
 * along with the next attempt, so nobody is told.
 */
export async function saveSession(
  id: string | null,
  messages: readonly Message[],
  { userId, context }: Place,
): Promise<string | null> {
  const said = saidMessages(messages).map(storedMessage) as unknown as Json[]
  // With nothing but a greeting there is nothing to keep, so no empty row is made.
  if (!said.length) return id
  const table = backendClient.from('zippie_help_sessions')
  if (id) {
    // Replaces the whole list instead of adding to it, so messages must be the full conversation,
    // not just the latest turn.
    await table.update({ messages: said }).eq('id', id).select('id')
    return id
  }
  const { data } = await table
    .insert({
      user_id: userId,
      customer_id: context.tenantId ?? null,
      branch_id: context.branchId ?? null,
      portal_type: portalOf(context),
      messages: said,
    })
    .select('id')
    .single()
  // A failed insert gives null, and the next save then tries to insert again, with all messages so
  // far.
  return data?.id ?? null
}

export async function rateSession(id: string, rating: number): Promise<void> {
  await backendClient.from('zippie_help_sessions').update({ rating }).eq('id', id).select('id')
}

export interface PastConversation {
  id: string
  created_at: string
  portal_type: string | null
  rating: number | null
  messages: StoredMessage[]
}

/**
 * The column can hold any JSON. What isn't an array counts as no messages; the entries themselves
 * aren't checked.
 */
const asMessages = (stored: Json): StoredMessage[] =>
  Array.isArray(stored) ? (stored as unknown as StoredMessage[]) : []

/**
 * Newest first, at most MOST_LISTED rows. Unlike the other calls here it throws when the query
 * fails, so the caller has to handle that.
 */
export async function pastConversations(userId: string): Promise<PastConversation[]> {
  const { data } = await backendClient
    .from('zippie_help_sessions')
    .select('id, created_at, portal_type, rating, messages')
    .eq('user_id', userId)
    .order('created_at', { ascending: false })
    .limit(MOST_LISTED)
    .throwOnError()
  return data.map((row) => ({ ...row, messages: asMessages(row.messages) }))
}

/** The messages as they are now; null when they can't be read. */
export async function readSession(id: string): Promise<StoredMessage[] | null> {
  const { data } = await backendClient
    .from('zippie_help_sessions')
    .select('messages')
    .eq('id', id)
    .maybeSingle()
  // A missing row stays null, while a row with an unusable value gives an empty list.
  return data && asMessages(data.messages)
}
