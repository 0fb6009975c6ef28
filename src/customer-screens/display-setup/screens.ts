/** A monitor of this computer, in pixels of the whole desktop. */
export interface DetectedScreen {
  label: string
  left: number
  top: number
  width: number
  height: number
  isPrimary: boolean
}

export type ScreenRole = 'customer-display' | 'pos-terminal'

/** Which monitor shows what. Each role is held by one at most, and each monitor holds one at most. */
export type ScreenRoles = Partial<Record<ScreenRole, DetectedScreen>>

declare global {
  interface Window {
    /** Chrome and Edge alone have it, after the user has agreed. */
    getScreenDetails?: () => Promise<{ screens: DetectedScreen[] }>
  }
}

export async function detectScreens(): Promise<DetectedScreen[]> {
  if (!window.getScreenDetails) {
    throw new Error('This browser does not support multi-screen detection. Use the manual X/Y inputs below.')
  }
  const { screens } = await window.getScreenDetails().catch((error: Error) => {
    throw error.name === 'NotAllowedError'
      ? new Error('Screen detection failed — please grant permission')
      : error
  })
  return screens.map(({ label, left, top, width, height, isPrimary }, at) => ({
    label: label || `Screen ${at + 1}`,
    left,
    top,
    width,
    height,
    isPrimary,
  }))
}

/** The cashier looks at the main monitor. */
export const likelyRoles = (screens: readonly DetectedScreen[]): ScreenRoles => ({
  'pos-terminal': screens.find(({ isPrimary }) => isPrimary),
  'customer-display': screens.find(({ isPrimary }) => !isPrimary),
})

/** Gives a screen the role, or takes it back from the one that has it. */
export function toggleRole(roles: ScreenRoles, role: ScreenRole, screen: DetectedScreen): ScreenRoles {
  if (roles[role] === screen) return { ...roles, [role]: undefined }
  const other: ScreenRole = role === 'pos-terminal' ? 'customer-display' : 'pos-terminal'
  return { [role]: screen, [other]: roles[other] === screen ? undefined : roles[other] }
}

export const placeText = ({ label, left, top }: DetectedScreen): string => `${label} @ (${left}, ${top})`
