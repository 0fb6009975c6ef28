/** Where people get QZ Tray. */
export const QZ_DOWNLOAD_PAGE = 'https://qz.io/download/'

const RELEASE = 'https://github.com/qzind/tray/releases/download/v2.2.5/qz-tray-2.2.5'

export const QZ_INSTALLERS = [
  { label: 'Windows (.exe)', href: `${RELEASE}-x86_64.exe` },
  { label: 'macOS Intel (.pkg)', href: `${RELEASE}-x86_64.pkg` },
  { label: 'macOS Apple Silicon (.pkg)', href: `${RELEASE}-arm64.pkg` },
  { label: 'Linux (.run)', href: `${RELEASE}-x86_64.run` },
]

/** Opened in the browser, it asks whether QZ Tray's own certificate is to be trusted. */
export const QZ_LOCAL_PAGE = 'https://localhost:8181'
