/** The first one is what the settings open with. */
export const SETTINGS_SECTIONS: readonly string[] = ['company']

/** Whether a link into the settings leads to what it names, and not to the first section. */
export function hasSettingsSection(path: string): boolean {
  const section = new URLSearchParams(path.split('?')[1]).get('sub')
  return section === null || SETTINGS_SECTIONS.includes(section)
}
