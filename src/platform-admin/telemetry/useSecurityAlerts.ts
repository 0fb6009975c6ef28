import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { backendClient } from '@/core/backendClient'
import type { Tables } from '@/core/database.types'
import { getAlertAudioContext } from '@/shared/alertAudio'
import { notify } from '@/ui/layers/toast'
import { failureAlert, gather, incidentAlert } from './security'

const TABLES = ['security_incidents', 'blocked_ips', 'login_attempts'] as const

/** Somebody who tries passwords fails many times a second, and a morning's sign-ins come all at once. */
const EVERY_MS = 5_000

const INCIDENT_MS = 15_000
const BLOCK_MS = 10_000
const FAILURE_MS = 5_000

/** Tells of failed sign-ins, blocks and incidents as they are written, and has the lists read again. */
export function useSecurityAlerts(isOn: boolean, hasSound: boolean): void {
  const client = useQueryClient()
  const soundAlarm = useEffectEvent(() => {
    if (hasSound) playAlarm()
  })
  useEffect(() => {
    if (!isOn) return
    const failures = gather<Tables<'login_attempts'>>(EVERY_MS, (failed) => {
      const { title, description } = failureAlert(failed)
      notify.warning(title, { description, duration: FAILURE_MS })
    })
    const changes = gather<void>(EVERY_MS, () => {
      for (const table of TABLES) void client.invalidateQueries({ queryKey: [table] })
    })
    const inserted = { event: 'INSERT', schema: 'public' } as const
    let wasOpen = false
    const channel = backendClient
      .channel('security-watchdog-live')
      .on<Tables<'security_incidents'>>(
        'postgres_changes',
        { ...inserted, table: 'security_incidents' },
        ({ new: incident }) => {
          const { title, description, notice } = incidentAlert(incident)
          notify.error(title, { description, duration: INCIDENT_MS })
          showNotice(notice)
          soundAlarm()
          changes.add()
        },
      )
      .on<Tables<'blocked_ips'>>(
        'postgres_changes',
        { ...inserted, table: 'blocked_ips' },
        ({ new: { ip_address, reason } }) => {
          notify.warning(`IP Auto-Blocked: ${ip_address}`, {
            description: reason || 'Too many failed login attempts',
            duration: BLOCK_MS,
          })
          soundAlarm()
          changes.add()
        },
      )
      .on<Tables<'login_attempts'>>(
        'postgres_changes',
        { ...inserted, table: 'login_attempts' },
        ({ new: attempt }) => {
          if (!attempt.success) failures.add(attempt)
          changes.add()
        },
      )
      .subscribe((status) => {
        if (status !== 'SUBSCRIBED') return
        // What was written while the line was down is never announced.
        if (wasOpen) changes.add()
        wasOpen = true
      })
    return () => {
      failures.stop()
      changes.stop()
      void backendClient.removeChannel(channel)
    }
  }, [isOn, client])
}

/** For who looks at another window. This page never asks for leave to show them. */
function showNotice({ title, body }: { title: string; body: string }): void {
  if (!('Notification' in window) || Notification.permission !== 'granted') return
  try {
    new Notification(title, { body, icon: '/icons/icon-192.png', tag: 'security-watchdog' })
  } catch {
    // Phones show notices by a service worker only. The message on the page has been seen by then.
  }
}

const TONES = [880, 660, 880]
const TONE_SECONDS = 0.18
const VOLUME = 0.5

function playAlarm(): void {
  const audio = getAlertAudioContext()
  if (!audio) return
  const gain = audio.createGain()
  gain.gain.value = VOLUME
  gain.connect(audio.destination)
  for (const [place, hertz] of TONES.entries()) {
    const tone = audio.createOscillator()
    tone.frequency.value = hertz
    tone.connect(gain)
    tone.start(audio.currentTime + place * TONE_SECONDS)
    tone.stop(audio.currentTime + (place + 1) * TONE_SECONDS)
  }
}
