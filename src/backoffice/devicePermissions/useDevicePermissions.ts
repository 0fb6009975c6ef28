import { useCallback, useEffect, useState } from 'react'
import {
  DEVICE_PERMISSION_CATALOGUE,
  type DevicePermission,
  type DevicePermissionName,
  isPermissionsWizardCompleted,
  PERMISSIONS_WIZARD_KEY,
  readDevicePermission,
  requestDevicePermission,
} from './devicePermissions'

const UNREAD: DevicePermission[] = DEVICE_PERMISSION_CATALOGUE.map((permission) => ({
  ...permission,
  state: 'checking',
}))

export function useDevicePermissions() {
  const [permissions, setPermissions] = useState(UNREAD)
  const [wizardCompleted, setWizardCompleted] = useState(isPermissionsWizardCompleted)

  const checkAllPermissions = useCallback(async () => {
    const states = await Promise.all(
      DEVICE_PERMISSION_CATALOGUE.map(({ name }) => readDevicePermission(name)),
    )
    setPermissions(
      DEVICE_PERMISSION_CATALOGUE.map((permission, at) => ({ ...permission, state: states[at]! })),
    )
  }, [])

  useEffect(() => void checkAllPermissions(), [checkAllPermissions])

  const requestPermission = useCallback(
    async (name: DevicePermissionName) => {
      const granted = await requestDevicePermission(name)
      await checkAllPermissions()
      return granted
    },
    [checkAllPermissions],
  )

  async function requestAllPermissions() {
    for (const { name, state } of permissions) if (state === 'prompt') await requestPermission(name)
  }

  const getPermission = (name: DevicePermissionName) =>
    permissions.find((permission) => permission.name === name)

  async function ensurePermission(name: DevicePermissionName): Promise<boolean> {
    const state = getPermission(name)?.state
    if (state === 'granted' || state === 'denied') return state === 'granted'
    return requestPermission(name)
  }

  const completeWizard = useCallback(() => {
    setWizardCompleted(true)
    try {
      localStorage.setItem(PERMISSIONS_WIZARD_KEY, 'true')
    } catch {
      // With a full store it is offered again next time.
    }
  }, [])

  return {
    permissions,
    wizardCompleted,
    checkAllPermissions,
    requestPermission,
    requestAllPermissions,
    completeWizard,
    getPermission,
    ensurePermission,
  }
}
