export { backendNow, noteBackendTime } from '@/shared/backendClock'
