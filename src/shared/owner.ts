/** Whose the application is. */
export const OWNER: string = import.meta.env?.VITE_OWNER_NAME || 'Tillora'
