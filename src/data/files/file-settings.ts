/** What the file classes need to know of the page's state. The page's start injects it, see `state/note-files.ts`. */
export interface FileSettings {
  /** The user's folder for received data; empty until the account's settings are read. */
  storageDir(): string
  isOnline(): boolean
  /** The account that is shown as logged in. */
  openId(): string | undefined
  /** Web build: resolves once this account is signed in. A file goes to the disk of whoever is. */
  ownLogin(): Promise<void>
}

let settings: FileSettings | undefined

export function setFileSettings(given: FileSettings) {
  settings = given
}

export function fileSettings(): FileSettings {
  if (!settings) throw new Error('The page has not called setFileSettings')
  return settings
}
