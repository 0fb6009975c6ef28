import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, RowChangedError, updateExpected } from '@/core/writes'

interface Person {
  full_name: string | null
  email: string | null
}

export type Chat = Row<'chat_sessions'> & { profiles: Person | null; admin_profile: Person | null }

const chats = () =>
  backendClient
    .from('chat_sessions')
    .select(
      '*, profiles!chat_sessions_user_id_fkey(full_name, email), admin_profile:profiles!chat_sessions_admin_id_fkey(full_name, email)',
    )

/** Newest first. Somebody may have waited for longer than the last ended chats go back, so the open ones come whole. */
export async function readChats(endedShown: number): Promise<Chat[]> {
  const newest = { ascending: false }
  const [open, ended] = await Promise.all([
    readAllPages((from, to) =>
      chats().neq('status', 'ended').order('started_at', newest).order('id').range(from, to),
    ),
    chats().eq('status', 'ended').order('started_at', newest).order('id').limit(endedShown).throwOnError(),
  ])
  return ([...open, ...ended.data] as unknown as Chat[]).sort(
    (one, other) => Date.parse(other.started_at) - Date.parse(one.started_at),
  )
}

export async function readChat(id: string): Promise<Chat | null> {
  const { data } = await chats().eq('id', id).maybeSingle().throwOnError()
  return data as unknown as Chat | null
}

/** Two agents may press at the same moment: the second is told who has the chat. */
export async function joinChat(id: string, agentId: string): Promise<void> {
  try {
    await updateExpected('chat_sessions', id, { status: 'waiting' }, { admin_id: agentId, status: 'active' })
  } catch (error) {
    if (!(error instanceof RowChangedError)) throw error
    const chat = await readChat(id)
    // An attempt without an answer has joined it.
    if (chat?.admin_id === agentId && chat.status === 'active') return
    if (chat?.status !== 'active') throw error
    throw new RowChangedError(
      `${nameOf(chat.admin_profile) ?? 'Somebody else'} has joined this chat already.`,
    )
  }
}

export async function endChat(id: string): Promise<void> {
  const ended = { status: 'ended', ended_at: new Date().toISOString() }
  try {
    await updateExpected('chat_sessions', id, { status: 'active' }, ended)
  } catch (error) {
    const isOver = error instanceof RowChangedError && (await readChat(id))?.status === 'ended'
    if (!isOver) throw error
  }
}

export const nameOf = (person: Person | null) => person?.full_name || person?.email || null

export type ChatMessage = Row<'chat_messages'> & { profiles: Pick<Person, 'full_name'> | null }

/** Nobody reads further back while the other side waits. */
const MESSAGES_SHOWN = 500

/** Oldest first. */
export async function readMessages(chatId: string): Promise<ChatMessage[]> {
  const { data } = await backendClient
    .from('chat_messages')
    .select('*, profiles!chat_messages_user_id_fkey(full_name)')
    .eq('session_id', chatId)
    .order('created_at', { ascending: false })
    .limit(MESSAGES_SHOWN)
    .throwOnError()
  return (data as unknown as ChatMessage[]).toReversed()
}

/** Under an id that is kept until the message stands: sent again after a lost answer, it is the same one. */
export async function sendMessage(message: {
  id: string
  session_id: string
  user_id: string
  message: string
}): Promise<void> {
  const { error } = await backendClient.from('chat_messages').insert(message)
  if (error && error.code !== '23505') throw error
}
