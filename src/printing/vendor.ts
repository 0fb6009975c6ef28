/** Who makes the software, as it stands at the foot of everything that prints. */
export const VENDOR: { name: string; website: string } = {
  name: import.meta.env?.VITE_VENDOR_NAME || 'Tillora',
  website: import.meta.env?.VITE_VENDOR_WEBSITE || '',
}
