export interface VoiceLine {
  role: 'agent' | 'user'
  text: string
}

export interface VoiceEvents {
  onSpeaking: (isSpeaking: boolean) => void
  onLine: (line: VoiceLine) => void
  /** The service has ended the talk by itself, with an error where it had to. */
  onEnd: (error?: string) => void
}

export interface VoiceCall {
  end: () => Promise<void>
}

/** Opens the microphone and talks. */
export type StartVoiceCall = (token: string, events: VoiceEvents) => Promise<VoiceCall>

/** No voice service's client comes with Tillora. Whoever has an agent sets its client here. */
export const startVoiceCall = null as StartVoiceCall | null
