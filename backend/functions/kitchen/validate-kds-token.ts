import { serverFunction } from '../runtime/define'
import { stationLink, stationOfLink } from './stationLink'

/** Lets a kitchen screen in that nobody signs in on. */
export default serverFunction({
  access: 'anyone',
  input: stationLink,
  async run(call) {
    const station = await stationOfLink(call)
    return typeof station === 'string'
      ? { granted: false, reason: station }
      : { granted: true, station_name: station.name }
  },
})
