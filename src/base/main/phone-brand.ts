/** What the adb device manager asks about the maker's own phones, and about the computer's name. */
import { createHash } from 'node:crypto'

const BRANDS = ['kzt', 'quor', 'Pexo', 'pexo']

export const is_quor = (brand: string) => BRANDS.includes(brand)

/** The digest of the text's 16-bit code units, each cut to its low byte, not of its UTF-8 form. */
export const MD5 = (text: string) => createHash('md5').update(Buffer.from(text, 'latin1')).digest('hex')

/** "DESKTOP-ABCDEFG" becomes "DES****EFG"; names of up to 6 characters stay. */
export function maskPcName<T extends string | undefined>(name: T): T | string {
  return name && name.length > 6 ? `${name.slice(0, 3)}****${name.slice(-3)}` : name
}

/** What getInstallArgs needs of an adb client. */
export interface PropertyReader {
  getProperties(serial: string): Promise<Record<string, string>>
}

/**
 * The eight characters with which the maker's phones authorise a package that is installed over adb. They follow from
 * the phone's own serial number, so the phone must answer.
 */
export async function getInstallArgs(adb: PropertyReader, serial: string): Promise<string> {
  const properties = await adb.getProperties(serial)
  return MD5(properties['ro.serialno'] ?? serial).slice(0, 8)
}
