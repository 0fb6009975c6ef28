import { Conversation } from '@elevenlabs/client'
import audioConcatProcessor from '@elevenlabs/client/worklets/audioConcatProcessor.js?url&no-inline'
import rawAudioProcessor from '@elevenlabs/client/worklets/rawAudioProcessor.js?url&no-inline'

export interface VoiceLine {
  role: 'agent' | 'user'
  text: string
}

interface VoiceEvents {
  onSpeaking: (isSpeaking: boolean) => void
  onLine: (line: VoiceLine) => void
  /** The service has ended the talk by itself, with an error where it had to. */
  onEnd: (error?: string) => void
}

export interface VoiceCall {
  end: () => Promise<void>
}

/** Opens the microphone and talks. */
export async function startVoiceCall(
  token: string,
  { onSpeaking, onLine, onEnd }: VoiceEvents,
): Promise<VoiceCall> {
  const conversation = await Conversation.startSession({
    conversationToken: token,
    connectionType: 'webrtc',
    // The page runs no script that comes from nowhere.
    workletPaths: { audioConcatProcessor, rawAudioProcessor },
    onModeChange: ({ mode }) => onSpeaking(mode === 'speaking'),
    onMessage: ({ role, message }) => onLine({ role, text: message }),
    onDisconnect(details) {
      if (details.reason !== 'user') onEnd(details.reason === 'error' ? details.message : undefined)
    },
  })
  return { end: () => conversation.endSession() }
}
