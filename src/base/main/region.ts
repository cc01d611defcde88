/** Finds the computer's country and the server room that follows from it. */
import { join } from 'node:path'
import { appPaths } from '@/platform/main/app-paths'
import { runCommand } from '@/platform/main/commands'
import { isWindows } from '@/platform/main/facts'
import { systemCountry } from '@/platform/main/system-locale'
import { serverRoomOf } from '../common/server-rooms'
import { Storage } from '../common/storage'
import { readIni } from './ini-file'

const GEO_KEY = 'HKCU\\Control Panel\\International\\Geo'
const UNKNOWN = 'CN'

/** The country that the user set in Windows; its `value` is empty elsewhere and on any failure. @public */
export async function getInternationalGeoName(): Promise<{ value: string }> {
  if (!isWindows()) return { value: '' }
  try {
    const output = await runCommand('reg', ['query', GEO_KEY, '/v', 'Name'])
    const result = { value: /REG_SZ\s+(\S+)/.exec(output)?.[1] ?? '' }
    __log.info(`[InternationalGeoName] result: ${JSON.stringify(result)}`)
    return result
  } catch (error) {
    __log.error(`[getInternationalGeoName] error: ${(error as Error).message}`)
    return { value: '' }
  }
}

/** The country that the mirroring program noted. Fails when its settings file can't be read. @public */
export async function readIniConuntryCode(): Promise<string> {
  if (!isWindows()) return ''
  const ini = await readIni(join(appPaths.userData, 'log', 'mirrorscreen_log', 'cfg', 'Launcher.ini'))
  return ini.Geo?.Name ?? ''
}

export async function getCountryCodeByOsLocaleSet(): Promise<string> {
  try {
    const named = (await getInternationalGeoName()).value || (await readIniConuntryCode()) || systemCountry() || UNKNOWN
    const code = named.toLowerCase()
    Storage.setItem('countryCode', code)
    __log.info(`getCountryCodeByOsLocaleSet success: ${code}`)
    const room = serverRoomOf(code)
    __log.info(`getCountryCodeByOsLocaleSet serverRoom: ${JSON.stringify(room)}`)
    Storage.setItem('isSupportPexo', Boolean(room.pexoAccountHost))
    Storage.setItem('isStrictComp', room.isStrictComp)
    Storage.setItem('serverRoomLabel', room.label)
    return code
  } catch (error) {
    __log.info(`getCountryCodeByOsLocaleSet error: ${error}`)
    return UNKNOWN
  }
}

/** Marks this as the build for other countries than China. */
export const handleExEnv = () => Storage.setItem('isExport', true)
