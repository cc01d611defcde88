/** The authorisation that the maker's own phones want before they take a package over adb. */
import { createHash } from 'node:crypto'
import type { AdbClient } from './adb/adb-client'

/** The digest of the text's 16-bit code units, each cut to its low byte, not of its UTF-8 form. */
export const MD5 = (text: string) => createHash('md5').update(Buffer.from(text, 'latin1')).digest('hex')

/** The eight characters are derived from the phone's serial number, which is read from the phone. */
export async function getInstallArgs(adb: AdbClient, serial: string): Promise<string> {
  const properties = await adb.getProperties(serial)
  return MD5(properties['ro.serialno'] ?? serial).slice(0, 8)
}
