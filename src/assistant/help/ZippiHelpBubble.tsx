import { Bot, Maximize2, X } from 'lucide-react'
import { useState } from 'react'
import { useOperatorMessages } from '@/backoffice/notifications/operatorMessages'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { notify } from '@/ui/layers/toast'
import { CORNER, HelpPanel, type HelpView, Tool } from './HelpPanel'
import { HELP_PORTAL_LABELS } from './portalLabels'
import { NO_DRAFT } from './QuestionForm'
import { portalOf } from './sessions'
import { useConversation } from './useConversation'

/** It lies over no word and no amount: on a phone it stands among the shortcuts, else in the margin of the page. */
const BESIDE_PAGE = cn(
  'focus-ring pressable fixed z-30 grid place-items-center rounded-full bg-foreground text-background shadow-popup print:hidden',
  'max-sm:right-3 max-sm:bottom-1.5 max-sm:size-11',
  'sm:right-0 sm:bottom-3 sm:size-7 lg:right-1 lg:size-8 sm:[&_svg]:size-4',
  'sm:in-[body:has([data-foot-bar])]:bottom-18',
  // A finger needs more than the margin.
  'pointer-coarse:after:absolute pointer-coarse:after:-inset-1.5',
)

/** The help that floats over every page of the back office. */
export default function ZippiHelpBubble() {
  const { user } = useAuth()
  return user && <Assistant key={user.id} userId={user.id} />
}

function Assistant({ userId }: { userId: string }) {
  const [size, setSize] = useState<'closed' | 'small' | 'open'>('closed')
  const [view, setView] = useState<HelpView>('chat')
  const [draft, setDraft] = useState(NO_DRAFT)
  const actions = useConversation(userId)
  useOperatorMessages(userId, ({ message, from_name }) => {
    actions.add({ role: 'assistant', content: `📣 **Message from ${from_name}:**\n\n${message}` })
    setView('chat')
    setSize('open')
    notify.info(`New message from ${from_name}`)
  })
  const { context } = usePortalContext()
  const isAnalytics = actions.conversation.mode === 'analytics'

  if (size === 'closed') {
    return (
      <button
        type="button"
        data-in-corner="beside"
        title="Ask Zippi"
        aria-label="Ask Zippi"
        className={BESIDE_PAGE}
        onClick={() => setSize('open')}
      >
        <Bot aria-hidden className="size-5" />
      </button>
    )
  }
  if (size === 'small') {
    return (
      <section
        data-in-corner
        aria-label="Zippi"
        className={cn(
          CORNER,
          'flex items-center gap-2 rounded-lg border bg-card py-1 pr-1 pl-3 shadow-popup',
        )}
      >
        <span className="font-semibold text-sm">Zippi</span>
        <Badge variant="secondary">{isAnalytics ? 'Analytics' : HELP_PORTAL_LABELS[portalOf(context)]}</Badge>
        <Tool label="Restore" icon={<Maximize2 />} onClick={() => setSize('open')} />
        <Tool label="Close" icon={<X />} onClick={() => setSize('closed')} />
      </section>
    )
  }
  return <HelpPanel {...{ userId, actions, view, setView, draft, setDraft }} onSize={setSize} />
}
