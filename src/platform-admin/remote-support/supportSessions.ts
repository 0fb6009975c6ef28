import { backendClient } from '@/core/backendClient'
import { newId } from '@/shared/ids'
import type { OnlineDevice } from './onlineDevices'

/** Who looks at a screen. */
export interface SupportAgent {
  id: string
  /** What the people at the screen read. */
  name: string
}

/** A session that somebody has asked for. Until the device takes it up there is nothing to see. */
export interface SupportSession {
  id: string
  device: OnlineDevice
  agent: SupportAgent
  /** What the agent presses in the copy of the page is pressed on the device. */
  remoteControl: boolean
}

export async function openSession(
  device: OnlineDevice,
  agent: SupportAgent,
  mirror?: { remoteControl: boolean },
): Promise<SupportSession> {
  const id = newId()
  const remoteControl = mirror?.remoteControl ?? false
  await backendClient
    .from('support_screen_sessions')
    .insert({
      id,
      device_key: device.deviceKey,
      agent_user_id: agent.id,
      ...(mirror && { mode: 'mirror', remote_control_enabled: remoteControl }),
    })
    .throwOnError()
  return { id, device, agent, remoteControl }
}

/** The device mostly ends it itself, and says why. It is no fault when it was first. */
export async function endSession(id: string): Promise<void> {
  await backendClient
    .from('support_screen_sessions')
    .update({ status: 'ended', ended_at: new Date().toISOString() })
    .eq('id', id)
    .in('status', ['requested', 'active'])
    .select('id')
    .throwOnError()
}

/** May this person press buttons on unattended screens? The backend asks again with each session. */
export const controlRight = (agentId: string | undefined) => ({
  queryKey: ['user_permissions', agentId, 'remote-control'],
  async queryFn() {
    const { data } = await backendClient
      .rpc('has_permission', { _user_id: agentId!, _permission: 'global_admin_remote_control' })
      .throwOnError()
    return data === true
  },
  enabled: agentId !== undefined,
})
