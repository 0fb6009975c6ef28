import { useEffect, useRef, useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import type { OnlineDevice } from './onlineDevices'
import { watchScreen } from './screenView'
import { endSession, openSession, type SupportAgent } from './supportSessions'

export interface ScreenView {
  device: OnlineDevice
  /** `failed` stays until somebody has read why. */
  phase: 'requesting' | 'connecting' | 'live' | 'failed'
  stream?: MediaStream
  error?: string
}

interface Attempt {
  sessionId?: string
  close?: () => void
}

/** The one screen that this agent looks at. */
export function useScreenView() {
  const [view, setView] = useState<ScreenView | null>(null)
  const current = useRef<Attempt | null>(null)

  function close(): void {
    current.current?.close?.()
    current.current = null
    setView(null)
  }

  /** The row is closed here too: the device may be gone. */
  function end(): void {
    const sessionId = current.current?.sessionId
    close()
    if (sessionId) endSession(sessionId).catch(notify.error)
  }

  const leave = useRef(end)
  useEffect(() => () => leave.current(), [])

  async function request(device: OnlineDevice, agent: SupportAgent): Promise<void> {
    end()
    const attempt: Attempt = {}
    current.current = attempt
    const change = (changes: (now: ScreenView) => Partial<ScreenView>) => {
      if (current.current === attempt) setView((now) => now && { ...now, ...changes(now) })
    }
    setView({ device, phase: 'requesting' })
    try {
      const session = await openSession(device, agent)
      // Somebody has thought better of it meanwhile.
      if (current.current !== attempt) return await endSession(session.id)
      attempt.sessionId = session.id
      const screen = watchScreen(session, {
        onStream: (stream) => change(() => ({ phase: 'live', stream })),
        onEnd(how) {
          if (how === 'left') return close()
          end()
          notify.error(`The connection to ${device.label} was lost.`)
        },
      })
      attempt.close = screen.close
      await screen.ask()
      change(({ phase }) => (phase === 'requesting' ? { phase: 'connecting' } : {}))
    } catch (error) {
      if (attempt.sessionId) {
        console.error('[LiveSessionsPanel] requestView failed', error)
        change(() => ({ phase: 'failed', error: failureText(error) }))
      } else if (current.current === attempt) {
        close()
        notify.error(error)
      }
    }
  }

  return { view, request, end }
}
