/**
 * Builds, trims and turns into text the messages that pass between a person and the in-app
 * assistant. A message is either plain text or a list of text and picture parts, and userMessage
 * picks the form by whether there is a picture. Two reductions work on the list: sentMessages cuts
 * it to what goes to the server, and saidMessages drops the greetings before a conversation is
 * stored or written out. Storing replaces the parts by plain text, so a stored message has no
 * picture.
 */
type Part = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } }

export interface Message {
  role: 'user' | 'assistant'
  content: string | Part[]
}

/**
 * Narrows content to a string, so code that reads history needn't deal with parts.
 */
export interface StoredMessage extends Message {
  content: string
}

export type Mode = 'help' | 'analytics'

/**
 * Both greetings are recognised by identity in saidMessages, not by their text. Put these very
 * objects into a conversation: a copy would be stored and mailed as if it had been said.
 */
export const HELP_ASSISTANT_GREETING: Message = {
  role: 'assistant',
  content:
    "Hi! 👋 I'm **Zippi**, your in-app help assistant. Ask me anything about how to use Tillora! You can also paste or upload screenshots for more context.",
}

export const ANALYTICS_ASSISTANT_GREETING: Message = {
  role: 'assistant',
  content:
    "Hi! 📊 I'm **Zippi Analytics** — ask me anything about your data. I use governed metrics to answer questions about sales, margins, stock, staff performance, and more. All answers respect your access level.",
}

export const greetingOf = (mode: Mode): Message =>
  mode === 'help' ? HELP_ASSISTANT_GREETING : ANALYTICS_ASSISTANT_GREETING

export const ANALYTICS_SUGGESTED_PROMPTS = [
  'What were the total sales this month?',
  'Which branch is the top performer?',
  'Why did discounts increase?',
  "What's our gross margin trend?",
  'Which waiter has the highest void rate?',
  'Show me stock variance by branch',
]

/**
 * Stands in for the text when a picture is sent with nothing typed, or with blanks only.
 */
const ABOUT_PICTURE = 'Please look at this screenshot and help me.'

/**
 * The text part comes first and is never empty when there is a picture. Without one the content is
 * just the trimmed text, so the caller has to refuse blank input.
 */
export const userMessage = (typed: string, picture: string | null): Message => ({
  role: 'user',
  content: picture
    ? [
        { type: 'text', text: typed.trim() || ABOUT_PICTURE },
        { type: 'image_url', image_url: { url: picture } },
      ]
    : typed.trim(),
})

const textsOf = ({ content }: Message): string[] =>
  typeof content === 'string' ? [content] : content.flatMap((part) => (part.type === 'text' ? part.text : []))

export const shownText = (message: Message): string => textsOf(message).join('')

/**
 * Gives the first picture if there are several, and undefined if there is none.
 */
export const pictureOf = ({ content }: Message): string | undefined =>
  typeof content === 'string'
    ? undefined
    : content.flatMap((part) => (part.type === 'image_url' ? part.image_url.url : []))[0]

/** What is kept of a message: never its picture. */
export const storedMessage = (message: Message): StoredMessage => ({
  role: message.role,
  content:
    typeof message.content === 'string' ? message.content : textsOf(message).join(' ') || '(screenshot)',
})

/**
 * Counts messages of both sides, the newest included: of 13 messages the first 3 are left out.
 */
const REMEMBERED = 10

/** What is sent with a new question. A picture goes with the question that it belongs to, and never again. */
export const sentMessages = (messages: readonly Message[]): Message[] =>
  messages
    .slice(-REMEMBERED)
    .map((message, at, sent) =>
      at === sent.length - 1 ? { role: message.role, content: message.content } : storedMessage(message),
    )

/** The conversation as people said it, without the greeting. */
export const saidMessages = (messages: readonly Message[]): Message[] =>
  messages.filter(
    (message) => message !== HELP_ASSISTANT_GREETING && message !== ANALYTICS_ASSISTANT_GREETING,
  )

/**
 * Pictures leave no trace here but the text that went with them. Messages are set apart by a blank
 * line.
 */
export const transcriptOf = (messages: readonly Message[]): string =>
  saidMessages(messages)
    .map((message) => `${message.role === 'user' ? 'You' : 'Zippi'}: ${shownText(message)}`)
    .join('\n\n')
