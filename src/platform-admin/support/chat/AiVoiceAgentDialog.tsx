import { Bot, Phone, PhoneOff } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useDevicePermissions } from '@/backoffice/devicePermissions/useDevicePermissions'
import { callServerFunction, ServerFunctionError } from '@/core/serverFunctions'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@/ui/layers/Dialog'
import { toast } from '@/ui/layers/toast'
import type { VoiceCall, VoiceLine } from './voiceService'

type CallState = 'idle' | 'connecting' | 'connected' | 'error'

const BADGES: Record<CallState, string> = {
  idle: 'Ready',
  connecting: 'Connecting...',
  connected: 'Live',
  error: 'Error',
}

const fail = (title: string, description: string) => toast({ title, description, variant: 'destructive' })

/** A talk goes on while the dialog is closed, and ends with the page. */
export function AiVoiceAgentDialog() {
  const { state, isSpeaking, lines, start, end } = useVoiceCall()
  const isOver = state === 'idle' || state === 'error'
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="outline">
          <Bot /> AI Support
        </Button>
      </DialogTrigger>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>AI Voice Support Agent</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid justify-items-center gap-4 text-center">
          <div
            className={cn(
              'grid size-24 place-items-center rounded-full bg-muted text-muted-foreground transition-transform',
              state === 'connecting' && 'animate-pulse',
              state === 'connected' && 'bg-primary text-primary-foreground',
              isSpeaking && 'scale-110 animate-pulse',
            )}
          >
            <Bot aria-hidden className="size-10" />
          </div>
          <Badge role="status" variant={state === 'connected' ? 'default' : 'secondary'}>
            {BADGES[state]}
          </Badge>
          {state === 'connected' && <p>{isSpeaking ? 'Agent is speaking...' : 'Listening to you...'}</p>}
          {state === 'idle' && <p>Talk to our AI agent for instant help with common questions</p>}
          {lines.length > 0 && (
            <ol className="flex max-h-48 w-full flex-col-reverse overflow-y-auto rounded-md border p-3 text-left">
              {lines.toReversed().map(({ role, text }, place) => (
                <li
                  // biome-ignore lint/suspicious/noArrayIndexKey: lines are only added
                  key={lines.length - place}
                  className={cn('py-0.5', role === 'agent' && 'text-primary')}
                >
                  {role === 'agent' ? 'AI' : 'You'}: {text}
                </li>
              ))}
            </ol>
          )}
          {isOver ? (
            <Button onClick={() => void start()}>
              <Phone /> Start AI Call
            </Button>
          ) : (
            <Button variant="destructive" onClick={end}>
              <PhoneOff /> End Call
            </Button>
          )}
          <p className="text-muted-foreground text-xs">
            For complex issues, an agent will connect you to a human support representative.
          </p>
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

interface Talk {
  isOver: boolean
  call?: VoiceCall
}

function useVoiceCall() {
  const { ensurePermission } = useDevicePermissions()
  const [state, setState] = useState<CallState>('idle')
  const [isSpeaking, setSpeaking] = useState(false)
  const [lines, setLines] = useState<VoiceLine[]>([])
  const talk = useRef<Talk>(null)

  const close = useCallback(() => {
    if (!talk.current) return
    talk.current.isOver = true
    void talk.current.call?.end()
    talk.current = null
  }, [])
  useEffect(() => close, [close])

  function end(): void {
    close()
    setState('idle')
    setLines([])
    setSpeaking(false)
  }

  async function start(): Promise<void> {
    close()
    const own: Talk = { isOver: false }
    talk.current = own
    if (!(await ensurePermission('microphone'))) {
      fail('Microphone Required', 'Please allow microphone access for voice support.')
      return
    }
    if (own.isOver) return
    setState('connecting')
    setLines([])
    try {
      const [token, { startVoiceCall }] = await Promise.all([readToken(), import('./voiceService')])
      // Whoever has ended it meanwhile must not be heard.
      if (own.isOver) return
      if (!token || !startVoiceCall) {
        setState('error')
        fail(
          'AI Voice Agent Not Configured',
          'Please configure the ElevenLabs API key and Agent ID in your system settings.',
        )
        return
      }
      const call = await startVoiceCall(token, {
        onSpeaking: (isSpeaking) => own.isOver || setSpeaking(isSpeaking),
        onLine: (line) => own.isOver || setLines((before) => [...before, line]),
        onEnd(error) {
          if (own.isOver || !own.call) return
          own.isOver = true
          setSpeaking(false)
          setState(error ? 'error' : 'idle')
          if (error) fail('Call Ended', error)
          else toast({ title: 'AI Voice Agent', description: 'The agent has ended the call.' })
        },
      })
      own.call = call
      if (own.isOver) return void call.end()
      toast({ title: 'AI Voice Agent', description: 'Connected! Speak to the AI support agent.' })
      setState('connected')
    } catch (error) {
      if (own.isOver) return
      console.error('AI Voice Agent error:', error)
      setState('error')
      fail('Connection Failed', failureText(error))
    }
  }
  return { state, isSpeaking, lines, start, end }
}

/** Null where the backend has no voice service. */
async function readToken(): Promise<string | null> {
  try {
    return (await callServerFunction('elevenlabs-conversation-token', {})).token || null
  } catch (error) {
    if (error instanceof ServerFunctionError && error.kind === 'refused') return null
    throw error
  }
}
