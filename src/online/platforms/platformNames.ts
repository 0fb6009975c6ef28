/** The delivery platforms, in the order in which pages show them. */
export const PLATFORMS = [
  { key: 'uber_eats', name: 'Uber Eats', short: 'Uber Eats' },
  { key: 'mr_d', name: 'Mr D Food', short: 'Mr D' },
] as const

export const platformName = (key: string) => PLATFORMS.find((platform) => platform.key === key)?.name ?? key
