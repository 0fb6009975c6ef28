/** Built into the application: shown until the published manifest has been read, or when it can't be. */
export const DESKTOP_UPDATE_MANIFEST = { version: '1.0.152' }

const INSTALLER = '/downloads/Tillora-Setup.exe'

const INSTALLER_TARGET = {
  url: INSTALLER,
  label: 'Tillora Setup.exe — downloads and installs the latest desktop build',
}

/** Several hundred megabytes: a deployment may serve it from elsewhere. */
const PORTABLE_TARGET = {
  url: import.meta.env.VITE_PORTABLE_BUILD_URL || '/downloads/Tillora-win32-x64.zip',
  label: 'Tillora portable (win32-x64)',
}

export interface DownloadTarget {
  url: string
  label: string
}

const DOWNLOAD_TARGETS: Record<string, DownloadTarget> = {
  installer: INSTALLER_TARGET,
  setup: INSTALLER_TARGET,
  exe: INSTALLER_TARGET,
  'setup-zip': { url: '/downloads/Tillora-Setup.zip', label: 'Tillora legacy setup ZIP' },
  portable: PORTABLE_TARGET,
  win: PORTABLE_TARGET,
  manifest: { url: '/downloads/Tillora-update-manifest.json', label: 'Update manifest' },
  latest: { url: INSTALLER, label: `Tillora v${DESKTOP_UPDATE_MANIFEST.version} Setup.exe` },
}

/** The name comes from an address that people type. */
export function findDownloadTarget(name: string): DownloadTarget | undefined {
  const key = name.toLowerCase()
  return Object.hasOwn(DOWNLOAD_TARGETS, key) ? DOWNLOAD_TARGETS[key] : undefined
}
