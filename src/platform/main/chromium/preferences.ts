/** The browser's settings for which it has no switch. They are written into its profile before it starts. */
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

interface Preferences {
  autofill?: object
  credentials_enable_service?: boolean
  history?: object
  partition?: object
  profile?: object
  translate?: object
}

const withOurs = (stored: Preferences): Preferences => ({
  ...stored,
  // What is typed into a sign-in isn't kept.
  autofill: { ...stored.autofill, profile_enabled: false, credit_card_enabled: false },
  // No offer to save the account's password.
  credentials_enable_service: false,
  // The addresses of a sign-in hold its codes.
  history: { ...stored.history, saving_disabled: true },
  // The user has no way to undo a zoom of the browser.
  partition: { ...stored.partition, per_host_zoom_levels: {} },
  // Allows third-party cookies, which is what the cookies of an embedded view are.
  profile: { ...stored.profile, cookie_controls_mode: 0 },
  // No offer to translate a page whose language isn't the system's.
  translate: { ...stored.translate, enabled: false },
})

export function setPreferences(profileFolder: string) {
  const file = join(profileFolder, 'Default', 'Preferences')
  const stored = read(file)
  const wanted = JSON.stringify(withOurs(stored))
  if (wanted === JSON.stringify(stored)) return
  try {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, wanted)
  } catch (error) {
    // The program starts on a full disk too.
    console.error("The browser's settings can't be written:", error)
  }
}

/**
 * What a sign-in keeps in the session storage stays in memory. No setting does that, but something else in the place of
 * the storage's first file does. With more in the way, the browser would try for a second each to make its folder and
 * its lock, and hold up the first page meanwhile.
 */
export function keepSessionsOffDisk(profileFolder: string) {
  const place = join(profileFolder, 'Default')
  const storage = join(place, 'Session Storage')
  try {
    // Earlier versions left what was typed into a sign-in there, and a file in a folder's place, at which each save fails.
    for (const name of ['Sessions', 'Sessions_Encrypted']) rmSync(join(place, name), { recursive: true, force: true })
    // A folder with something in it can't be deleted as a file.
    if (statSync(join(storage, 'CURRENT'), { throwIfNoEntry: false })?.isDirectory()) return
    rmSync(storage, { recursive: true, force: true })
    mkdirSync(join(storage, 'CURRENT', 'blocked'), { recursive: true })
  } catch (error) {
    console.error("The browser's sessions can't be kept off the disk:", error)
  }
}

function read(file: string): Preferences {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) ?? {}
  } catch {
    // The first start, or a damaged file, which the browser would replace as well.
    return {}
  }
}
