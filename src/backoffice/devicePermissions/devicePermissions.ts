/** What the browser lets the application use of the device. The browser alone remembers the answers. */

export type DevicePermissionName = 'camera' | 'microphone' | 'location' | 'notifications' | 'screen-share'
export type DevicePermissionState = 'checking' | 'granted' | 'denied' | 'prompt' | 'default' | 'unsupported'

export interface DevicePermission {
  name: DevicePermissionName
  label: string
  description: string
  /** A name of the icon set. */
  icon: string
  state: DevicePermissionState
}

export const DEVICE_PERMISSION_CATALOGUE: readonly Omit<DevicePermission, 'state'>[] = [
  {
    name: 'camera',
    label: 'Camera',
    description: 'Required for video support calls and barcode scanning',
    icon: 'Camera',
  },
  {
    name: 'microphone',
    label: 'Microphone',
    description: 'Required for voice support calls and recordings',
    icon: 'Mic',
  },
  {
    name: 'location',
    label: 'Location',
    description: 'Used for branch geofencing and delivery tracking',
    icon: 'MapPin',
  },
  {
    name: 'notifications',
    label: 'Notifications',
    description: 'Receive alerts for orders, stock levels, and support tickets',
    icon: 'Bell',
  },
  {
    name: 'screen-share',
    label: 'Screen Share',
    description: 'Share your screen with support agents for troubleshooting',
    icon: 'Monitor',
  },
]

export const PERMISSIONS_WIZARD_KEY = 'tillora_permissions_wizard_completed'

/** Whether somebody has been through the setup in this browser: it is offered once, and not to each of its users. */
export const isPermissionsWizardCompleted = (): boolean =>
  localStorage.getItem(PERMISSIONS_WIZARD_KEY) === 'true'

export async function readDevicePermission(name: DevicePermissionName): Promise<DevicePermissionState> {
  // Phones have none to share.
  if (name === 'screen-share') {
    return 'getDisplayMedia' in (navigator.mediaDevices ?? {}) ? 'prompt' : 'unsupported'
  }
  if (name === 'notifications') return 'Notification' in window ? Notification.permission : 'unsupported'
  if (name === 'location' && !navigator.geolocation) return 'unsupported'
  try {
    const queried = name === 'location' ? 'geolocation' : name
    return (await navigator.permissions.query({ name: queried as PermissionName })).state
  } catch {
    // Browsers that can't be asked beforehand ask the user when it matters.
    return 'prompt'
  }
}

/** Lets the browser ask the user. True when they agree. */
export async function requestDevicePermission(name: DevicePermissionName): Promise<boolean> {
  try {
    switch (name) {
      case 'notifications':
        return (await Notification.requestPermission()) === 'granted'
      case 'location':
        return await new Promise((resolve) =>
          navigator.geolocation.getCurrentPosition(
            () => resolve(true),
            () => resolve(false),
          ),
        )
      case 'screen-share':
        return stop(await navigator.mediaDevices.getDisplayMedia({ video: true }))
      default:
        return stop(
          await navigator.mediaDevices.getUserMedia({ [name === 'camera' ? 'video' : 'audio']: true }),
        )
    }
  } catch {
    return false
  }
}

function stop(stream: MediaStream): true {
  for (const track of stream.getTracks()) track.stop()
  return true
}
