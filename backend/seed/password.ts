/** For everybody and every till of the demonstration companies, and for nothing else. */
export const DEMO_PASSWORD = process.env.TILLORA_DEMO_PASSWORD || 'tillora-demo'
